#include "Editing/Syntax/LineRows.h"

#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/Syntax/Parse.h"

namespace {

RowBox const* rowIn(Box const& box)
{
    Box const* content = &box;
    while (content->is(BoxFlag::Spreadable) && content->child(0))
        content = content->child(0);
    return content->is(BoxTypeNumber::RowBox) ? static_cast<RowBox const*>(content) : nullptr;
}

// The parser made it of its children, and can make it again.
bool isOpenable(Box const& box)
{
    RowBox const* const row = rowIn(box);
    return row && (row->rowKind() <= RowKind::Plain || row->rowKind() == RowKind::OpenComment);
}

// Puts the children in front of the right part.
void openOnto(SplitLine& line, BoxSlot box)
{
    SpreadWrapper(box);
    line.pushRight(box->children());
}

}

bool HoldsLineBreak(Box const& box)
{
    if (box.is(BoxTypeNumber::BasicBox))
        return false;
    RowBox const* const row = rowIn(box);
    return row && row->rowKind() == RowKind::HoldsLineBreak;
}

bool IsOpenComment(Box const& box)
{
    RowBox const* const row = box.is(BoxTypeNumber::BasicBox) ? nullptr : rowIn(box);
    return row && row->rowKind() == RowKind::OpenComment;
}

bool BeginsWithParenthesis(Box const* box)
{
    while (box && !box->is(BoxTypeNumber::TextBox) && box->childCount() > 0)
        box = box->child(0);
    return box && (box->getLexicalClass() == OpenParenLexicalClass ||
                   box->getLexicalClass() == CallParenLexicalClass);
}

namespace {

bool holdsCall(Box const& row)
{
    const std::span<BoxSlot const> all = row.children();
    Box const* function = nullptr; // the symbol or string before
    for (BoxSlot const& child : all) {
        LexicalClass const* const info = LexicalClassOf(*child);
        if (info == CallParenLexicalClass || (function && BeginsWithParenthesis(child.get())))
            return true;
        if (info != ImplicitTimesLexicalClass)
            function = info == SymbolLexicalClass || info == TextBoxLexicalClass ? child.get() : nullptr;
    }
    return false;
}

}

bool HasCallAsBase(Box const& box)
{
    Box const* const scripts = StripPassThroughBoxes(&box);
    RowBox const* const base =
        scripts->is(BoxFlag::SubSuperscript) && scripts->child(0) ? rowIn(*scripts->child(0)) : nullptr;
    return base && IsParsedRow(*base) && holdsCall(*base);
}

void MarkCallsForParsing(Box& box)
{
    if (box.is(BoxTypeNumber::TextBox))
        return;
    bool isMarked = IsParsedRow(box) && holdsCall(box);
    for (BoxSlot const& child : box.children()) {
        if (!child)
            continue;
        MarkCallsForParsing(*child);
        isMarked = isMarked || child->has(BoxMark::NeedsReparse);
    }
    if (isMarked)
        box.set(BoxMark::NeedsReparse);
}

static void setStyles(Box& box, CellStyle* style)
{
    box.resolvedStyle = style;
    for (BoxSlot const& child : box.children())
        if (child)
            setStyles(*child, style);
}

void ReadCallsAsIn(BoxSlot& slot, CellStyle* style)
{
    MarkCallsForParsing(*slot);
    setStyles(*slot, style);
    slot->reparse(slot);
    setStyles(*slot, nullptr); // it is still to be laid out
}

void WriteCallsAsCode(Box& box)
{
    bool isInCall = false;
    for (int i = 0; i < box.childCount(); ++i) {
        if (!box.child(i))
            continue;
        LexicalClass const* const info = LexicalClassOf(*box.child(i));
        const bool opensCall = info == CallParenLexicalClass,
                   closesCall = isInCall && info == CloseParenLexicalClass;
        isInCall = opensCall || (isInCall && !closesCall);
        if (opensCall)
            box.setChild(i, BasicBox::create(u'[', CallBracketLexicalClass));
        else if (closesCall)
            box.setChild(i, BasicBox::create(u']', CloseBracketLexicalClass));
        else
            WriteCallsAsCode(*box.child(i));
    }
}

void OpenFirstRow(SplitLine& line)
{
    while (line.rightBox() && isOpenable(*line.rightBox()))
        openOnto(line, line.popRight());
}

void OpenRowAt(SplitLine& line, int distance)
{
    if (!line.rightBox(distance) || !isOpenable(*line.rightBox(distance)))
        return;
    std::vector<BoxSlot> before;
    for (int i = 0; i < distance; ++i)
        before.push_back(line.popRight());
    OpenFirstRow(line);
    line.pushRight(before);
}

BoxSlot MakeUnparsedRow(std::span<BoxSlot> boxes)
{
    if (boxes.size() == 1)
        return std::move(boxes.front());
    auto row = std::make_unique<RowBox>(BoxTypeNumber::RowBox, BoxOptionsRef());
    row->takeChildren(boxes);
    row->recomputeMarks();
    return row;
}

void FlattenOperatorRows(SplitLine& line)
{
    const auto isLedByOperator = [](Box const& box) {
        LexicalClass const* const first = isOpenable(box) ? LexicalClassOf(*rowIn(box)->child(0)) : nullptr;
        return first && (first == CommaLexicalClass || first == PowerLexicalClass ||
                         first == PlusMinusLexicalClass || first == PrefixPlusMinusLexicalClass);
    };
    SplitLine flat;
    while (BoxSlot box = line.popRight()) {
        if (isLedByOperator(*box))
            openOnto(line, std::move(box));
        else
            flat.pushLeft(std::move(box));
    }
    line.pushRight(flat.leftBoxes());
}
