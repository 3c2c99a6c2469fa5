#include "Editing/Syntax/ParseForms.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Editing/Syntax/Parse.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Synaptor/LinkText.h"

#include <charconv>
#include <iterator>

namespace {

// The numbers of the linear operators in the table of lexical classes.
enum class FormOperator : std::uint8_t
{
    Form = 1,
    Fraction,
    Overscript,
    Underscript,
    Superscript,
    Subscript,
    Otherscript, // adds the other script, or the index of a root
    Radical,
    Hash,
    Box,
    Interpret,
    Group
};

BoxSlot rowOf(std::span<BoxSlot> boxes)
{
    return boxes.empty() ? MakeEmptyOperand() : RowBox::create(boxes, {});
}

// The text that could not be built, as it is written.
BoxSlot asText(std::span<BoxSlot> boxes)
{
    BoxSlot parts[] = {BasicBox::create(u"\\(", BoxOpenLexicalClass), rowOf(boxes),
                       BasicBox::create(u"\\)", BoxCloseLexicalClass)};
    return RowBox::create(parts, {});
}

BoxSlot makeFormBox(Box const& name, BoxSlot content)
{
    BoxOptions const* const plain = DefaultOptionsOf(BoxTypeNumber::FormBox);
    std::unique_ptr<BoxOptions> options = plain->clone();
    options->setOptionFromExpr(plain->shared()->argumentOption,
                               MakeSymbolExpr(EncodeLinkText(name.characters())).get());
    BoxSlot children[] = {std::move(content)};
    return CreateBox(BoxTypeNumber::FormBox, children, BoxOptions::intern(std::move(options)));
}

// A box with one script gets the other one, a square root its index. Null for other boxes.
BoxSlot withOtherScript(Box& box, BoxSlot added)
{
    using enum BoxTypeNumber;
    BoxSlot parts[3];
    std::ranges::move(box.children().first(std::min<std::size_t>(box.children().size(), 2)), parts);
    switch (box.typeNumber()) {
    case SubscriptBox:
        return CreateBoxAround(SubsuperscriptBox, std::move(parts[0]), std::move(parts[1]), std::move(added));
    case SuperscriptBox:
        return CreateBoxAround(SubsuperscriptBox, std::move(parts[0]), std::move(added), std::move(parts[1]));
    case UnderscriptBox:
        return CreateBoxAround(UnderoverscriptBox, std::move(parts[0]), std::move(parts[1]),
                               std::move(added));
    case OverscriptBox:
        return CreateBoxAround(UnderoverscriptBox, std::move(parts[0]), std::move(added),
                               std::move(parts[1]));
    default:
        return CreateBoxAround(RadicalBox, std::move(parts[0]), std::move(added));
    }
}

bool takesOtherScript(Box const& box)
{
    using enum BoxTypeNumber;
    return box.is(SubscriptBox) || box.is(SuperscriptBox) || box.is(UnderscriptBox) ||
           box.is(OverscriptBox) || box.is(SqrtBox);
}

bool isFormName(std::span<BoxSlot const> boxes)
{
    constexpr int longest = 126;
    return boxes.size() == 1 && boxes.front()->is(BoxTypeNumber::BasicBox) &&
           boxes.front()->characterCount <= longest && !boxes.front()->getLexicalClass()->implicit;
}

// Fills the slots of a pattern: "#" is the next operand, "#2" the second, "##" all that are left.
class PatternSlots
{
public:
    explicit PatternSlots(std::span<BoxSlot> operands) : operands(operands) {}

    void fill(BoxSlot& slot)
    {
        if (isPureFunction(*slot))
            return;
        int number = 0;
        if (isSlot(*slot, number)) {
            slot = operand(number);
            hasSlots = true;
            return;
        }
        if (slot->is(BoxFlag::Row)) {
            slot = filledRow(*slot);
            return;
        }
        for (BoxSlot& child : slot->children())
            fill(child);
        slot->recomputeMarks();
    }

    bool hasSlots = false;

private:
    static bool isCallOf(Box const& box, std::u16string_view name)
    {
        return box.is(BoxFlag::Row) && box.childCount() > 2 && box.child(0)->characters() == name &&
               box.child(1)->characters() == u"[";
    }
    static bool isPureFunction(Box const& box) { return isCallOf(box, u"Function"); }

    static bool readNumber(std::u16string_view digits, int& number)
    {
        const std::string text(digits.begin(), digits.end());
        return std::from_chars(text.data(), text.data() + text.size(), number).ptr ==
               text.data() + text.size();
    }
    // #, #2, Slot[2]
    static bool isSlot(Box const& box, int& number)
    {
        if (isCallOf(box, u"Slot"))
            return readNumber(box.child(2)->characters(), number);
        const std::u16string_view text = box.characters();
        return text == u"#" || (text.starts_with(u'#') && readNumber(text.substr(1), number));
    }

    BoxSlot operand(int number)
    {
        const std::size_t index = number > 0 ? std::size_t(number) - 1 : next;
        next = std::max(next, index + 1);
        if (index < operands.size() && operands[index])
            return operands[index]->clone();
        if (number > 0)
            ReportErrorOfObject(TextResource::QEpatternSlotMissing, 0);
        return MakePlaceholderToken(); // to be filled in
    }

    // "##" may become any number of boxes.
    BoxSlot filledRow(Box& row)
    {
        std::vector<BoxSlot> parts;
        for (BoxSlot& child : row.children()) {
            if (child->characters() == u"##") {
                for (; next < operands.size(); ++next)
                    parts.push_back(operands[next]->clone());
                hasSlots = true;
                continue;
            }
            fill(child);
            parts.push_back(std::move(child));
        }
        return rowOf(parts);
    }

    std::span<BoxSlot> operands;
    std::size_t next = 0;
};

std::vector<BoxSlot> copiesWithoutSpace(std::span<BoxSlot const> boxes)
{
    std::vector<BoxSlot> copies;
    for (BoxSlot const& box : boxes)
        if (box->getLexicalClass()->type() != WhitespaceToken)
            copies.push_back(CopyForOtherPlace(*box));
    return copies;
}

// One box; null for none.
std::vector<BoxSlot> joined(std::span<BoxSlot> boxes)
{
    std::vector<BoxSlot> one(1);
    if (!boxes.empty())
        one.front() = rowOf(boxes);
    return one;
}

}

BoxSlot BuildActiveForm(LexicalClass const* info, std::span<BoxSlot> boxes, int place)
{
    const std::span<BoxSlot> left = boxes.first(std::size_t(place));
    const std::span<BoxSlot> right = boxes.subspan(std::size_t(place) + 1);
    const auto scripted = [&](BoxTypeNumber type) {
        return left.empty() ? asText(boxes) : CreateBoxAround(type, rowOf(left), rowOf(right));
    };
    switch (FormOperator(info->boxConstruct)) {
    case FormOperator::Form:
        return isFormName(left) ? makeFormBox(*left.front(), rowOf(right)) : asText(boxes);
    case FormOperator::Fraction:
        return scripted(BoxTypeNumber::FractionBox);
    case FormOperator::Overscript:
        return scripted(BoxTypeNumber::OverscriptBox);
    case FormOperator::Underscript:
        return scripted(BoxTypeNumber::UnderscriptBox);
    case FormOperator::Superscript:
        return scripted(BoxTypeNumber::SuperscriptBox);
    case FormOperator::Subscript:
        return scripted(BoxTypeNumber::SubscriptBox);
    case FormOperator::Otherscript:
        return left.size() == 1 && takesOtherScript(*left.front())
                   ? withOtherScript(*left.front(), rowOf(right))
                   : asText(boxes);
    case FormOperator::Radical:
        return CreateBoxAround(BoxTypeNumber::SqrtBox, rowOf(right));
    case FormOperator::Hash:
    case FormOperator::Box:
    case FormOperator::Interpret:
        return rowOf(right);
    case FormOperator::Group:
        break;
    }
    // A group that nobody closed. Without anything in it the bracket is text, or it would wait for ever.
    if (boxes.size() == 1)
        SetLexicalClass(boxes.front(), DefaultLexicalClass);
    return rowOf(boxes);
}

BoxSlot BuildBoxFromPattern(LexicalClass const* info, std::span<BoxSlot> boxes, int place)
{
    std::vector<BoxSlot> left = copiesWithoutSpace(boxes.first(std::size_t(place))),
                         right = copiesWithoutSpace(boxes.subspan(std::size_t(place) + 1));
    // What stands on either side of an operator is one operand, whatever it is made of.
    if (info->type() == InfixToken || info->type() == PostfixToken)
        left = joined(left);
    if (info->type() == InfixToken)
        right = joined(right);
    if (!left.empty() && info->pattern->is(BoxFlag::SubSuperscript))
        KeepTogetherAsBase(left.front(), info->pattern->typeNumber());
    std::ranges::move(right, std::back_inserter(left));
    PatternSlots slots(left);
    BoxSlot built = info->pattern->clone();
    slots.fill(built);
    return CheckThat(slots.hasSlots) ? std::move(built) : rowOf(boxes);
}
