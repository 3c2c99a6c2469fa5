// What stands in a line that is too narrow for a fraction or a root. It is made of copies: the formula itself
// comes back when there is room.
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/Selection.h"
#include "Expressions/LexicalInfo.h"
#include "Layout/Formulas/FractionBox.h"
#include "Layout/Formulas/RadicalBox.h"
#include "Layout/Lines/LinearFormRow.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>
#include <vector>

namespace {

constexpr Unicode SquareRootSign = 0x221A, WordJoiner = 0x2060;

BoxSlot copyOfPart(Box const* part)
{
    return (part->is(BoxTypeNumber::LineWrapBox) ? part->child(0) : part)->clone();
}

// The boxes of the new line, and where each part of the old box has gone.
class LinearRow
{
public:
    explicit LinearRow(Box const& formula)
        : formula(formula),
          style(formula.parent && formula.parent->cstyle ? formula.parent->cstyle : formula.cstyle)
    {}

    void add(Unicode character, LexicalInfo const* lexInfo)
    {
        add(BasicBox::create(character, lexInfo, style));
    }
    void add(BoxSlot box)
    {
        length += box->nChars;
        boxes.push_back(std::move(box));
    }
    // In parentheses when it binds less tightly than that.
    void addPart(int index, int precedence)
    {
        BoxSlot part = copyOfPart(formula.child(index));
        const int bareLength = part->nChars;
        ParenthesizeBoxIfNeeded(part, precedence, nullptr); // laid out with the line
        notePart(index, length + (part->nChars > bareLength));
        add(std::move(part));
    }
    // Stands at that place of the row.
    void notePart(int index, int newStart)
    {
        const int start = formula.ncharOffsetToChild(index);
        parts.push_back({start, start + formula.child(index)->nChars, newStart - start});
    }

    int size() const { return length; }
    // Leaves a place for the caret outside of the formula, where that begins or ends with one of its parts.
    void addEdges();
    // The selection stays where it was in the parts.
    BoxSlot finish(int position, FormatInfo* info);

private:
    Box const& formula;
    sCellStyle* const style;
    std::vector<BoxSlot> boxes;
    std::vector<CopiedPart> parts;
    int length = 0;
};

void LinearRow::addEdges()
{
    const auto beginsRow = [](CopiedPart const& part) { return part.start + part.shift == 0; };
    if (std::ranges::any_of(parts, beginsRow)) {
        boxes.insert(boxes.begin(), BasicBox::create(WordJoiner, NonBreakingSpaceLexInfo, style));
        ++length;
        for (CopiedPart& part : parts)
            ++part.shift;
    }
    const auto endsRow = [this](CopiedPart const& part) { return part.end + part.shift == length; };
    if (std::ranges::any_of(parts, endsRow))
        add(WordJoiner, NonBreakingSpaceLexInfo);
}

BoxSlot LinearRow::finish(int position, FormatInfo* info)
{
    addEdges();
    if (Selection* const selection = info ? info->selection : nullptr) {
        using enum SelectionMap::Rule;
        const int end = position + formula.nChars, change = length - formula.nChars;
        std::vector<SelectionMap> map;
        for (CopiedPart const& part : parts)
            map.emplace_back(position + part.start, position + part.end, part.shift, part.shift, FromLeft,
                             FromRight, SelectionMap::Match::Inside);
        map.emplace_back(end, change);
        map.emplace_back(position, end, 0, change, FromLeft, FromRight, SelectionMap::Match::Contains);
        selection->segments.adjust(map);
    }
    return LinearFormRow::create(boxes, std::move(parts));
}

}

// A cell can't stand in the formula and in its linear form.
bool FractionBox::hasLinearForm() const
{
    constexpr int automatic = 7;
    return options().hasRule && options().multilineFunction == automatic && !has(BoxMark::HoldsInlineCell);
}

bool RadicalBox::hasLinearForm() const
{
    return options().hasLinearForm && !has(BoxMark::HoldsInlineCell);
}

// a/b; when the denominator is short (1/b) a, so that the numerator can go on in the next line.
BoxSlot FractionBox::toLinearForm(FixCoord lineWidth, int position, FormatInfo* info)
{
    if (!hasLinearForm())
        return nullptr;
    LinearRow row(*this);
    const bool isLongNumerator =
        4 * denominator()->width < lineWidth && !StripWrapperBoxes(numerator())->is(BoxFlag::Leaf);
    if (isLongNumerator) {
        BoxSlot factor[] = {BasicBox::create(u'1', NumberLexInfo, numerator()->cstyle),
                            copyOfPart(denominator())};
        row.notePart(1, 1 + factor[0]->nChars + 1);
        row.add(CreateBox(BoxTypeNumber::FractionBox, factor, BoxMetaclassRef(metaclass())));
        row.add(MakeImplicitTimes());
        row.addPart(0, ImplicitTimesLexInfo->precedence);
    } else {
        row.addPart(0, DivideLexInfo->precedence);
        row.add(u'/', DivideLexInfo);
        row.addPart(1, DivideLexInfo->precedence + 1);
    }
    return row.finish(position, info);
}

// The square root sign before the radicand, or the radicand to the power of 1/n.
BoxSlot RadicalBox::toLinearForm(FixCoord, int position, FormatInfo* info)
{
    if (!hasLinearForm())
        return nullptr;
    LinearRow row(*this);
    if (!exponent()) {
        LexicalInfo const* const root = LexicalInfoFor(SquareRootSign);
        row.add(SquareRootSign, root);
        row.addPart(0, root->precedence + 1);
        return row.finish(position, info);
    }
    row.addPart(0, PowerLexInfo->precedence + 1);
    row.add(u'^', PowerLexInfo);
    sCellStyle* const style = exponent()->cstyle;
    const bool isRow = StripWrapperBoxes(exponent())->is(BoxTypeNumber::RowBox);
    row.notePart(1, row.size() + 1 + (isRow ? 3 : 2));
    BoxSlot one = BasicBox::create(u'1', NumberLexInfo, style), index = copyOfPart(exponent());
    BoxSlot power = isRow ? CreateBoxAround(BoxTypeNumber::FractionBox, std::move(one), std::move(index))
                          : CreateBoxAround(BoxTypeNumber::RowBox, std::move(one),
                                            BasicBox::create(u'/', DivideLexInfo, style), std::move(index));
    row.add(CreateBoxAround(BoxTypeNumber::RowBox, BasicBox::create(u'(', OpenParenLexInfo, style),
                            std::move(power), BasicBox::create(u')', CloseParenLexInfo, style)));
    return row.finish(position, info);
}
