#include "Editing/ReplaceCharacters.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/EditWindow.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/LineRows.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/Syntax/Tokenize.h"
#include "Foundation/Assertions.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

bool isRawText(Box const* box)
{
    return box && box->is(BoxTypeNumber::BasicBox) && box->getLexicalClass() == DefaultLexicalClass;
}

// Text that is scanned together with its neighbours.
BoxSlot pieceOf(Box const& box, std::u16string_view text)
{
    BoxSlot piece = BasicBox::createPlain(text, DefaultLexicalClass);
    return box.is(BoxTypeNumber::BasicBox) ? std::move(piece) : RewrapInStyleBox(std::move(piece), &box);
}

// A comment that was cut: what is left of it is no comment.
void reflatten(SplitLine& line, int mark)
{
    int passed = 0;
    for (; line.rightCount() > mark; ++passed)
        line.moveToLeft();
    if (BoxSlot row = line.popRight()) {
        const int before = line.leftCount(), length = row->characterCount;
        SplitBoxLeft(std::move(row), length, line, nullptr, SplitOptions());
        passed += line.leftCount() - before;
    }
    for (; passed > 0; --passed)
        line.moveToRight();
}

}

BoxSlot SplitFinisher(BoxSlot box, int left, int right, SplitLine& line, BoxSlot replacement,
                      SplitOptions const& info)
{
    const int length = box ? box->characterCount : 0;
    if (!box) {
        // The parts of a row have been dealt with.
    } else if (right == 0) {
        line.pushRight(std::move(box));
    } else if (left == length) {
        line.pushLeft(std::move(box));
    } else if (left == 0 && right == length) {
        if (replacement && info.keepBare == 0)
            RewrapLike(replacement, *box);
    } else {
        if (!CheckThat(StripPassThroughBoxes(box.get())->is(BoxFlag::AlmostBasic))) {
            line.pushLeft(std::move(box));
            return replacement;
        }
        const std::u16string_view text = box->characters();
        if (left > 0)
            line.pushLeft(pieceOf(*box, text.substr(0, std::size_t(left))));
        if (right < length)
            line.pushRight(pieceOf(*box, text.substr(std::size_t(right))));
        if (replacement && left != right && info.wrapsWhereCut())
            RewrapLike(replacement, *box);
    }
    if (info.reflattenMark >= 0)
        reflatten(line, info.reflattenMark);
    return replacement;
}

BoxSlot Box::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                         int& /*shift*/, SplitOptions const& info)
{
    return SplitFinisher(std::move(self), left, right, line, std::move(replacement), info);
}

namespace {

// One edit from beginning to end.
class Split
{
public:
    Split(CharacterRange& selected, EditReport* update, CellStyle* style, CellStyle* language)
        : selected(selected), update(update), style(style), language(style ? style : language), info(update)
    {}

    void replace(BoxSlot& slot, int left, int right, BoxSlot replacement);

private:
    // What the line has become, and where the cursor stands in it.
    BoxSlot parseLine(int start, BoxSlot replacement, std::span<BoxSlot> following = {});
    void replaceInAll(BoxSlot& slot, int left, int right, BoxSlot replacement);
    bool replaceInWindow(EditWindow const& window, int left, int right, BoxSlot replacement);
    BoxSlot prepare(BoxSlot replacement) const;
    void takeApart(BoxSlot box, int left, int right, BoxSlot& replacement);
    int keepTogether(BoxSlot& rest, int start, std::span<BoxSlot> following);
    void layOut(BoxSlot& slot, int left, FixCoord width);

    CharacterRange& selected;
    EditReport* const update;
    CellStyle* const style;
    CellStyle* const language;
    SplitOptions const info;
    SplitLine line;
    int shift = 0;
    int changeStart = 0;
    bool isDeletion = false;
    bool parsesAnew = false; // also what lies far from the edit
};

BoxSlot Split::prepare(BoxSlot replacement) const
{
    if (isRawText(replacement.get())) {
        const std::u16string text(replacement->characters());
        replacement = TokenizeAndCreate(text, language, {.resolvesEscapes = true});
    }
    if (replacement)
        replacement->reparse(replacement);
    if (replacement && update && style)
        FormatBoxInContext(replacement, style, BoxContext::Any, update);
    return replacement;
}

void Split::takeApart(BoxSlot box, int left, int right, BoxSlot& replacement)
{
    const int length = box->characterCount;
    if (left == 0 && right == length) {
        if (replacement && info.keepBare == 0)
            RewrapLike(replacement, *box);
    } else if (right == 0) {
        line.pushRight(std::move(box));
    } else if (left == length) {
        line.pushLeft(std::move(box));
    } else {
        Box& whole = *box;
        replacement =
            whole.splitAround(std::move(box), left, right, line, std::move(replacement), shift, info);
    }
}

void Split::replace(BoxSlot& slot, int left, int right, BoxSlot replacement)
{
    if (!CheckThat(left <= slot->characterCount && right <= slot->characterCount)) {
        left = std::min(left, slot->characterCount);
        right = std::min(right, slot->characterCount);
    }
    const FixCoord width = slot->formatWidth;
    Box* const parent = slot->parent;
    const EditWindow window = style && slot->resolvedStyle && info.keepBare == 0
                                  ? FindEditWindow(*slot, left, right, replacement.get())
                                  : EditWindow();
    isDeletion = !replacement;
    replacement = prepare(std::move(replacement));
    if (!window) {
        replaceInAll(slot, left, right, std::move(replacement));
    } else if (!replaceInWindow(window, left, right, std::move(replacement))) {
        const int seam = std::clamp(selected.start, 0, slot->characterCount);
        replaceInAll(slot, seam, seam, nullptr);
    }
    slot->parent = parent;
    layOut(slot, left, width);
}

// What is left of a deleted structure, as the numerator of a fraction, was one operand in it. Answers where
// it starts then: in front of the line's gap where the caret stays before it.
int Split::keepTogether(BoxSlot& rest, int start, std::span<BoxSlot> following)
{
    std::vector<BoxSlot> parts;
    for (BoxSlot const& box : line.leftBoxes())
        parts.push_back(box->clone());
    int place = 0;
    for (BoxSlot const& box : parts)
        place += box->characterCount;
    parts.push_back(MakeEmptyOperand());
    const int end = place + parts.back()->characterCount;
    for (int i = 0; i < line.rightCount(); ++i)
        parts.push_back(line.rightBox(i)->clone());
    for (BoxSlot const& box : following)
        parts.push_back(box->clone());
    const int length = rest->characterCount;
    rest->parent = nullptr;
    KeepApart(rest, NeighboursOf(*CreateBox(BoxTypeNumber::RowBox, parts), place, end));
    const int added = rest->characterCount - length;
    if (added > 0)
        rest = prepare(std::move(rest));
    return start < place ? start - added : start;
}

BoxSlot Split::parseLine(int start, BoxSlot replacement, std::span<BoxSlot> following)
{
    if (isDeletion && replacement)
        start = keepTogether(replacement, start, following);
    SplicedRegion region = {.start = start};
    FillGap(line, std::move(replacement), language, !update || update->autoReplace, region);
    line.append(following);
    if (parsesAnew)
        OpenAllRows(line);
    ParseSettings settings(language);
    settings.linearSyntax = LinearSyntax::Inert;
    int cursor = std::max(region.start + region.length, 0);
    BoxSlot parsed = Parse(line, settings, &cursor);
    selected = {cursor, region.selected};
    changeStart = std::max(region.start, 0);
    return parsed;
}

void Split::replaceInAll(BoxSlot& slot, int left, int right, BoxSlot replacement)
{
    slot->parent = nullptr;
    shift = 0;
    takeApart(std::move(slot), left, right, replacement);
    parsesAnew = true;
    slot = parseLine(left + shift, std::move(replacement));
    if (update)
        update->setChange(changeStart, selected.start);
}

namespace {

// The tokens that a parser has just put into rows, which nobody has laid out yet.
bool isNewRow(Box const& box)
{
    return IsParsedRow(box) && !box.resolvedStyle;
}

// Whether an operator within a new row has no operand, so that its neighbours may belong to others.
bool lacksOperand(Box const& box)
{
    std::vector<Box const*> rows = {&box};
    while (!rows.empty()) {
        Box const& row = *rows.back();
        rows.pop_back();
        if (!row.is(BoxTypeNumber::RowBox) || row.resolvedStyle)
            continue;
        bool waits = true; // for an operand
        for (BoxSlot const& child : row.children()) {
            const LexicalType type = LexicalClassOf(*child)->type();
            const bool needsOperand = type == InfixToken || type == PostfixToken || type == InfixClosingToken;
            if (waits && needsOperand)
                return true;
            if (type <= OperandToken)
                waits = type < PostfixToken;
            if (child->is(BoxTypeNumber::RowBox))
                rows.push_back(child.get());
        }
    }
    return false;
}

bool isSpace(Box const& box)
{
    return LexicalClassOf(box)->type() == WhitespaceToken;
}

// A part of a row between two of its operands.
class RowPart
{
public:
    explicit RowPart(EditWindow const& window) : row(*window.row)
    {
        const std::span<BoxSlot> all = row.children();
        std::ranges::move(all.first(std::size_t(window.first)), std::back_inserter(before));
        std::ranges::move(all.subspan(std::size_t(window.last)), std::back_inserter(behind));
        first = all[std::size_t(window.first)].get();
        last = all[std::size_t(window.last) - 1].get();
        // Nobody needs to take the last operand and its operator apart.
        int end = window.last;
        if (!behind.empty())
            for (--end;
                 end > window.first + 1 && LexicalClassOf(*all[std::size_t(end)])->type() >= OperandToken;)
                --end;
        std::ranges::move(all.subspan(std::size_t(end), std::size_t(window.last - end)),
                          std::back_inserter(lastOperand));
        part = MakeUnparsedRow(all.subspan(std::size_t(window.first), std::size_t(end - window.first)));
    }

    BoxSlot part;
    std::vector<BoxSlot> lastOperand;

    // False when it does not fit there: operators in it bind less tightly than those of the row.
    bool putBack(BoxSlot parsed)
    {
        // Space at the ends of what brackets hold belongs to the row around.
        const bool isComplete = !lacksOperand(*parsed) && !isSpace(*BoxFirstLeaf(parsed.get())) &&
                                !isSpace(*BoxLastLeaf(parsed.get()));
        if (before.empty() && behind.empty() && isComplete) {
            BoxSlot& slot = *row.slot();
            Box* const parent = row.parent;
            slot = std::move(parsed);
            slot->parent = parent;
            BoxChildrenChanged(parent);
            return true;
        }
        const bool fits = isComplete && isNewRow(*parsed) && (before.empty() || parsed->child(0) == first) &&
                          (behind.empty() || parsed->child(parsed->childCount() - 1) == last);
        std::vector<BoxSlot> all = std::move(before);
        if (fits)
            std::ranges::move(parsed->children(), std::back_inserter(all));
        else
            AppendOpened(std::move(parsed), all, isNewRow);
        std::ranges::move(behind, std::back_inserter(all));
        row.takeChildren(all);
        BoxChildrenChanged(&row);
        return fits;
    }

private:
    RowBox& row;
    std::vector<BoxSlot> before, behind;
    Box const *first, *last;
};

}

bool Split::replaceInWindow(EditWindow const& window, int left, int right, BoxSlot replacement)
{
    RowPart place(window);
    // A bracket before it lets the parser know that line breaks end no statements. This one makes no other
    // token of what follows.
    const int bracket = window.isEnclosed ? 1 : 0;
    if (window.isEnclosed)
        line.pushLeft(BasicBox::create(u'{', OpenBraceLexicalClass));
    takeApart(std::move(place.part), left - window.start, right - window.start, replacement);
    BoxSlot part =
        parseLine(left - window.start + shift + bracket, std::move(replacement), place.lastOperand);
    bool isOneBox = true;
    if (window.isEnclosed) {
        const std::span<BoxSlot> content = part->children().subspan(1);
        isOneBox = content.size() == 1;
        part = isOneBox ? std::move(content.front()) : RowBox::create(content, {});
        part->parent = nullptr;
    }
    selected.start += window.start - bracket;
    if (update)
        update->setChange(changeStart + window.start - bracket, selected.start);
    return place.putBack(std::move(part)) && isOneBox;
}

void Split::layOut(BoxSlot& slot, int left, FixCoord width)
{
    if (!style)
        return;
    FormatPass format(update);
    format.setFormatWidth(width);
    format.handed.code.inSyntaxError = BoxIsSingleOperatorCharacter(slot.get());
    Selection* const selection = update ? update->selection : nullptr;
    const int offset = update ? update->segmentStart - left : 0;
    if (selection)
        selection->segments.set(offset + selected.start, offset + selected.end());
    slot->format(slot, style, offset, &format);
    if (!update)
        return;
    if (selection)
        selected = selection->segmentCount() == 0
                       ? CharacterRange{-1, 0}
                       : CharacterRange{selection->left() - offset, selection->right() - selection->left()};
    if (format.changedStart < format.changedEnd)
        update->addChange(format.changedStart - offset, format.changedEnd - offset);
}

}

void ReplaceCharacters(BoxSlot& slot, int left, int right, BoxSlot replacement, CharacterRange& selected,
                       EditReport* update, CellStyle* style, CellStyle* language)
{
    Split(selected, update, style, language).replace(slot, left, right, std::move(replacement));
}
