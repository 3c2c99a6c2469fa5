// Where a selection shows, and the style boxes around its caret.
#include "Boxes/AdminBoxStack.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/Traversal.h"
#include "Drawing/NGraphics.h"
#include "Editing/CaretPlacement.h"
#include "Editing/Selection.h"
#include "Editing/SelectionPainting.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"

#include <algorithm>

namespace {

constexpr FixCoord HalfCaretWidth = FixCoordsPerPoint / 2;
Box const& withoutTransparentWrappers(Box const& box)
{
    Box const* content = &box;
    while (content->type().ownContext == BoxContext::Any && content->child(0))
        content = content->child(0);
    return *content;
}

}

void Selection::computeGeometry()
{
    virtualRectValid = false;
    attachRight = false;
    root->computeSelectionParameters(*this, 0, 0, 0);
    computeSelectedBox();
}

void Selection::setSelectionParametersForCursor(Box const& beside, FixCoord x, FixCoord y, FixCoord ascent,
                                                FixCoord descent)
{
    setVirRect({x - HalfCaretWidth, y - ascent, x + HalfCaretWidth, y + descent});
    caretPoint = {x, y};
    cstyle = beside.inheritedStyle;
    if (type != Phantom) {
        const BoxContext context = withoutTransparentWrappers(beside).type().ownContext;
        type = context == BoxContext::Typeset ? CursorRight : GraphicsCursor;
    }
    setTransformFor(beside);
}

void PlaceCaretBeside(Selection& selection, Box const& box, int position, FixCoord x, FixCoord y)
{
    PlaceCaretBeside(selection, box, position, x, y, box.ascent, box.descent);
}

void PlaceCaretBeside(Selection& selection, Box const& box, int position, FixCoord x, FixCoord y,
                      FixCoord ascent, FixCoord descent)
{
    const FixCoord beside =
        selection.segments.first() == position ? -CaretDistance : box.width + CaretDistance;
    selection.setSelectionParametersForCursor(box, x + beside, y, ascent, descent);
}

void Selection::addBoundingBoxToVirRect(Box const& added, FixCoord x, FixCoord y)
{
    const NRect bounds = added.boundingRect(x, y);
    if (virtualRectValid) {
        virtualRect.unionWith(bounds);
        return;
    }
    setVirRect(bounds);
    caretPoint = {x, y};
    cstyle = added.inheritedStyle;
    if (type != Phantom) {
        const BoxContext context = withoutTransparentWrappers(added).type().childContext;
        type = context == BoxContext::Typeset ? Rectangle : GraphicsBoxRange;
    }
    setTransformFor(added);
}

bool Selection::addBoxToVirRectIfSelected(Box const& candidate, int position, FixCoord x, FixCoord y)
{
    const int end = position + candidate.nChars;
    const bool isWhole = nSegments() == 1 && left() == position && right() == end;
    if (isWhole || (!needsRecollect && segments.contains(position, end))) {
        addBoundingBoxToVirRect(candidate, x, y);
        return true;
    }
    return left() != last() && (last() == position || left() == end);
}

void Selection::addRectToVirRect(NRect const& rect)
{
    if (virtualRectValid)
        virtualRect.unionWith(rect);
    else
        setVirRect(rect);
}

void Selection::setVirRect(NRect const& rect)
{
    virtualRect = rect;
    virtualRectValid = true;
}

void Selection::setTransformFor(Box const& selected)
{
    offset = {};
    baseTransform = {};
    const auto hasFrame = [](Box const& box) {
        return box.is(BoxTypeNumber::RotationBox) || box.type().childContext != BoxContext::Typeset;
    };
    Box const* around = selected.parent;
    while (around && !hasFrame(*around))
        around = around->parent;
    if (!around)
        return;
    DrawingWorld world;
    BoxComputeRootOffset(&selected, world);
    baseTransform = world.frame().device;
}

NRect Selection::screenBounds() const
{
    NRect bounds = screenRects[0];
    switch (type) {
    case CursorLeft:
    case CursorRight:
    case Rectangle:
    case NoEditButtonBox:
        return bounds;
    case Rectangle3:
        bounds.unionWith(screenRects[1]);
        [[fallthrough]];
    case Rectangle2:
        bounds.unionWith(screenRects[2]);
        return bounds;
    default:
        return InvertedNRect;
    }
}

void Selection::offsetGeometry(FixCoord dx, FixCoord dy)
{
    const bool hasCaret = isCursor() || (type >= Rectangle && type <= Rectangle3);
    if (hasCaret) {
        caretPoint.y += dy;
        for (NRect& rect : screenRects)
            if (rect != InvertedNRect)
                OffsetNRect(rect, dx, dy);
    }
    Transform2D shift;
    shift.translate(FixCoordToPoints(dx), FixCoordToPoints(dy));
    baseTransform.conjugate(shift);
    offset = {offset.x + dx, offset.y + dy};
}

namespace {

// The elements of graphics that say of themselves that they are selected.
class SelectedElements final : public BasicTraverseData
{
public:
    explicit SelectedElements(Selection& selection) : selection(selection) {}

    bool visit(Box& box, int position) override
    {
        if (box.is(BoxFlag::GraphEdit) && box.is(BoxFlag::Leaf) &&
            selection.segments.contains(position, position + box.nChars))
            found.include(position, position + box.nChars);
        return box.traverseChildPositions(position, *this);
    }

    SelectionSegments found;

private:
    Selection& selection;
};

}

void Selection::recomputeGeometry()
{
    if (!std::exchange(needsRecollect, false))
        return;
    SelectedElements elements(*this);
    elements.found.clear();
    elements.visit(*root, 0);
    segments = elements.found;
    restructureAndCompute(eRetryNearest);
}

void Selection::drawCaret(NGraphics& graphics) const
{
    sNoteFont const* const font = root && root->cstyle ? root->cstyle->font : GetDefaultNoteFont();
    const bool isTransformed = !baseTransform.isIdentity();
    if (isTransformed) {
        graphics.gsave();
        graphics.concatTransform(baseTransform);
    }
    PaintCaret(graphics, screenRects[0], GetNoteFontExactMagnification(font));
    if (isTransformed)
        graphics.grestore();
}

// Style boxes and adjustments.

AdminBoxStack& Selection::styleWrappers()
{
    if (!wrappers)
        wrappers = std::make_unique<AdminBoxStack>();
    return *wrappers;
}

bool Selection::hasStyleWrappers() const
{
    return wrappers && !wrappers->isEmpty();
}

void Selection::clearStyleWrappers()
{
    if (wrappers)
        wrappers->clear();
}

namespace {

bool isStyling(Box const& box)
{
    return box.is(BoxTypeNumber::StyleBox) || box.is(BoxTypeNumber::AdjustmentBox);
}

}

void Selection::pushStyleWrapper(Box const& wrapper)
{
    if (wrapper.is(BoxFlag::Admin))
        styleWrappers().push(&wrapper);
}

void Selection::setStyleWrappersFrom(std::span<Box const* const> boxes)
{
    clearStyleWrappers();
    for (Box const* const each : boxes)
        if (isStyling(*each))
            pushStyleWrapper(*each);
}

void Selection::wrapInStyleWrappers(BoxSlot& slot) const
{
    if (slot && hasStyleWrappers())
        wrappers->rewrap(slot);
}

Box const* Selection::innermostStyleBox() const
{
    return wrappers ? wrappers->innermostStyleBox() : nullptr;
}

void Selection::markStylesInUse() const
{
    MarkCellStyleInUse(cstyle);
    for (Box const* const each : {static_cast<Box const*>(root), static_cast<Box const*>(box)})
        if (each)
            MarkBoxStylesInUse(*each);
    if (wrappers)
        wrappers->markStylesInUse();
}
