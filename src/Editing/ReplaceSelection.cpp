#include "Editing/ReplaceSelection.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Graphics.h"
#include "Editing/Selection.h"
#include "Editing/SelectionDrawing.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace {

// The change of the boxes and of the selection.
class Change
{
public:
    Change(Selection& selection, SplitOptions const& split)
        : selection(selection), root(selection.root), formatStyle(selection.root->inheritedStyle),
          typeBefore(selection.type), caretBefore(caretPlace()), scope(selection.place)
    {
        selection.normalizeCaret(CursorRight, false);
        update.emplace(selection.place, &selection);
        update->splitInfo = split;
        update->fromUpdate = true;
        HideSelection(selection);
    }

    ChangedArea run(BoxSlot replacement, int leftOffset, int rightOffset);

private:
    Point caretPlace() const { return {selection.screenRects[0].left, selection.caretPoint.y}; }

    void replaceSegments(BoxSlot replacement, int leftOffset, int rightOffset);
    void noteArea();
    void select(bool emptiesInlineCell);
    void keepWithinRoot();
    void layOut();
    void settle();

    Selection& selection;
    BorrowedRoot root;
    CellStyle* const formatStyle;
    SelectionType const typeBefore;
    Point const caretBefore;
    PlaceScope const scope;
    std::optional<EditReport> update;
    CharacterRange selected;
    ChangedArea area = {InvertedRect};
    bool isUnchanged = true; // every box said so
};

ChangedArea Change::run(BoxSlot replacement, int leftOffset, int rightOffset)
{
    Box const& before = *selection.root;
    const bool emptiesInlineCell = !replacement && selection.segmentCount() == 1 && selection.left() == 0 &&
                                   selection.right() == before.characterCount &&
                                   GetCellServices().isInline(selection.place.cell);
    const bool overhung = before.has(BoxMark::Overhangs);
    if (replacement)
        replacement->parent = nullptr;
    replaceSegments(std::move(replacement), leftOffset, rightOffset);
    if (selected.length == -2) {
        selection.type = typeBefore;
        return {};
    }
    select(emptiesInlineCell);
    keepWithinRoot();
    layOut();
    settle();
    // No box knows how far that reaches.
    if (overhung || selection.root->has(BoxMark::Overhangs))
        area = {LargeRect};
    return isUnchanged ? ChangedArea() : area;
}

// From the last to the first, so that those before keep their places.
void Change::replaceSegments(BoxSlot replacement, int leftOffset, int rightOffset)
{
    const SelectionSegments segments = selection.segments;
    for (std::size_t i = segments.all().size(); i-- > 0;) {
        const SelectionSegment segment = segments.all()[i];
        const bool isLast = i + 1 == segments.all().size();
        update->moreSegments = i > 0;
        update->valid = NothingReported;
        update->segmentStart = segment.left;
        update->leftOffset = isLast ? leftOffset : 0;
        update->rightOffset = isLast ? rightOffset : 0;
        BoxSlot content = std::move(replacement);
        CharacterRange placed = {segment.left, 0};
        BoxSlot& slot = root.slot();
        if (!slot->replace(slot, segment.left, segment.right, content, placed, &*update))
            placed = {segment.left, -2};
        noteArea();
        if (isLast)
            selected = {placed.start + update->leftOffset,
                        placed.length < 0 ? placed.length
                                          : placed.length + update->rightOffset - update->leftOffset};
        else
            selected.start -= segment.length();
    }
}

void Change::noteArea()
{
    if (update->valid == ContentUnchanged)
        return;
    isUnchanged = false;
    area.rect.unionWith(update->valid == NothingReported || update->redrawAll ? LargeRect : update->rect);
    if (update->valid == LineWidthChanged || update->valid == LineSizeChanged)
        area.dx += update->dx;
    if (update->valid == LineHeightChanged || update->valid == LineSizeChanged)
        area.dy += update->dy;
}

void Change::select(bool emptiesInlineCell)
{
    if (selected.length == -1) {
        // The boxes have placed it. A single character means the place behind it, unless it is a placeholder.
        selection.type = typeBefore;
        Box const* const box =
            selection.right() == selection.left() + 1 ? selection.computeSelectedBox() : nullptr;
        if (box && !box->isPlaceholder())
            selection.setCaret(selection.right());
        selected = {selection.left(), selection.right() - selection.left()};
    }
    if (emptiesInlineCell)
        selected = {0, selected.length + 1};
    if (selected.length <= 0 || selected.start >= 0)
        selection.setRange(selected.start, selected.end());
    if (selection.left() == selection.right()) {
        selection.type = CursorRight;
        if (selection.left() == 0)
            selection.normalizeCaret(CursorLeft, false);
    }
    if (typeBefore == GraphicsCursor || typeBefore == GraphicsBoxRange)
        selection.type = selection.left() == selection.right() ? GraphicsCursor : GraphicsBoxRange;
}

void Change::keepWithinRoot()
{
    const int length = selection.root->characterCount;
    const bool isBehind = selection.left() > length || selection.right() > length;
    const bool isBefore = selection.right() == 0 && selection.type <= CursorLeft;
    if (!isBehind && !isBefore)
        return;
    // A graphic takes the box around it along.
    LexicalClass const* const left =
        length == 1 ? StripWrapperBoxes(selection.root)->getLexicalClass() : nullptr;
    if (left && (left->implicit || left->placeholder))
        return selection.setRange(0, length);
    ReportError(TextResource::QEselectionOutsideTree);
    if (isBehind)
        selection.setCaret(length);
    else
        selection.setCaret(1, CursorLeft);
}

void Change::layOut()
{
    FormatPass info(selection.place);
    info.setFormatWidth(ContentFormatWidth(selection.place));
    info.selection = &selection;
    info.layoutHint = update->layoutHint;
    info.isUpdate = true;
    BoxSlot& slot = root.slot();
    slot->set(BoxMark::NeedsFormat);
    slot->format(slot, formatStyle, 0, &info);
}

void Change::settle()
{
    const bool wasSettled = selection.caret != Selection::Caret::Settling;
    selection.caret = Selection::Caret::Settled;
    selection.restructureAndCompute(RetryNearest);
    if (typeBefore == Phantom) {
        selection.type = Phantom;
        return;
    }
    if (!selection.isCaret())
        return;
    constexpr int farLines = 3, farLetters = 10;
    Font* const font = selection.root->resolvedStyle ? selection.root->resolvedStyle->font : GetDefaultFont();
    const Point place = caretPlace();
    const bool isFar = std::abs(place.y - caretBefore.y) > farLines * GetFontMetrics(font).xHeight ||
                       std::abs(place.x - caretBefore.x) > farLetters * GetWidthOfCharacter(font, 'M');
    if (wasSettled && isFar)
        selection.caret = Selection::Caret::Jumped;
    selection.caretShown = true;
}

// What the change leaves to be done on the screen.

struct RootExtent
{
    explicit RootExtent(Box const& root)
        : width(CeilToPoint(root.width)), height(CeilToPoint(root.ascent + root.descent))
    {}

    FixCoord width, height;
};

// The next drawing shows all that is new or has moved.
void invalidate(Selection const& selection, ChangedArea const& area, RootExtent const& before)
{
    auto const& root = static_cast<BoxDataBox const&>(*selection.root);
    const RootExtent now(root);
    const FixCoord right = root.position.x + std::max(before.width, now.width);
    Rect changed = area.rect;
    changed.right = std::max(changed.right, right);
    if (area.dy != 0 || before.height != now.height)
        changed.unionWith(
            {root.position.x, changed.top, right, root.position.y + std::max(before.height, now.height)});
    // Glyphs may reach a pixel beyond their boxes, and the sign for nothing has no width.
    InsetRect(changed, -FixCoordsPerPoint, -FixCoordsPerPoint);
    if (root.resolvedStyle)
        changed.right += GetFontSize(root.resolvedStyle->font);
    if (IntersectRects(changed, GetCellServices().visibleContentRect(selection.place), changed))
        GetCellServices().invalidateRect(selection.place, changed);
}

bool canChange(Selection& selection)
{
    const bool isPlace = CheckThat(selection.segmentCount() > 0) && selection.type != SelectNone &&
                         selection.root && CheckThat(selection.root->is(BoxTypeNumber::BoxDataBox)) &&
                         !selection.touchesGraphicsOptions();
    if (!isPlace || !SelectionCutsHiddenString(selection))
        return isPlace;
    ReportError(TextResource::QEShowStringCharactersDisallowsEdits);
    return false;
}

}

ChangedArea ReplaceSelection(Selection& selection, BoxSlot replacement, int leftOffset, int rightOffset,
                             SplitOptions const& split)
{
    if (!canChange(selection))
        return {};
    const Temporarily highlight(selection.highlightShown);
    return Change(selection, split).run(std::move(replacement), leftOffset, rightOffset);
}

bool ReplaceSelectionOnScreen(Selection& selection, BoxSlot replacement, int leftOffset, int rightOffset,
                              bool checksDeletable, SplitOptions const& split)
{
    if (!canChange(selection) || (checksDeletable && SelectionTouchesUndeletableInlineCell(selection)))
        return false;
    const RootExtent before(*selection.root);
    const ChangedArea area =
        ReplaceSelection(selection, std::move(replacement), leftOffset, rightOffset, split);
    const bool isChanged = area.rect != EmptyRect;
    if (isChanged)
        invalidate(selection, area, before);
    SetSelectionShown(selection);
    return isChanged;
}

namespace {

// The strings around the box that lose that one of their hidden quotes and keep the other.
int stringsLosing(bool isOpeningQuote, Box const& root, Box const* box, CharacterRange const& range)
{
    const auto isHidden = [](Box const* token) {
        return token->characters() == std::u16string_view(&InvisibleQuoteCharacter, 1);
    };
    const auto takes = [&](int place) { return range.start <= place && place < range.end(); };
    int count = 0;
    for (; box; box = box->parent) {
        const int last = box->childCount() - 1;
        if (!box->is(BoxTypeNumber::TextBox) || last < 1 || !isHidden(box->child(0)) ||
            !isHidden(box->child(last)))
            continue;
        const int opening = box->characterOffsetInAncestor(&root),
                  closing = opening + box->characterCount - 1;
        count += int(takes(isOpeningQuote ? opening : closing) && !takes(isOpeningQuote ? closing : opening));
    }
    return count;
}

}

bool SelectionCutsHiddenString(Selection const& selection)
{
    Box const& root = *selection.root;
    const auto boxAt = [&](int character) {
        return FindBoxAround(root, character, character + 1, [](Box const&) { return true; }).box;
    };
    return std::ranges::any_of(selection.segments.all(), [&](SelectionSegment const& segment) {
        const CharacterRange range = {segment.left, segment.length()};
        if (range.length <= 0)
            return false;
        Box const* const first = boxAt(range.start);
        Box const* const last = range.length == 1 ? first : boxAt(range.end() - 1);
        // A string of which the end goes may take in one of which the beginning goes.
        return stringsLosing(false, root, first, range) != stringsLosing(true, root, last, range);
    });
}

namespace {

// Inline cells that the selection meets and that may not go.
class LockedCells final : public PositionWalk
{
public:
    explicit LockedCells(Selection const& selection) : PositionWalk(&selection.segments) {}

    bool visit(Box& box, int position) override
    {
        if (!box.has(BoxMark::HoldsInlineCell))
            return false;
        return (box.is(BoxTypeNumber::CellBox) && !GetCellServices().mayDeleteInlineCell(box)) ||
               box.traverseChildPositions(position, *this);
    }
};

}

bool SelectionTouchesUndeletableInlineCell(Selection const& selection)
{
    if (!selection.isRange() || selection.type == GraphicsBoxRange ||
        !selection.root->has(BoxMark::HoldsInlineCell))
        return false;
    return LockedCells(selection).visit(*selection.root, 0);
}
