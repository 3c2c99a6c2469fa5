// Where a selection shows, and the style boxes around its caret.
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/PassThroughStack.h"
#include "Drawing/Graphics.h"
#include "Editing/CaretPlacement.h"
#include "Editing/Selection.h"
#include "Editing/SelectionPainting.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"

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
    isShownRectKnown = false;
    attachRight = false;
    root->computeSelectionParameters(*this, 0, 0, 0);
    computeSelectedBox();
}

void Selection::setSelectionParametersForCaret(Box const& beside, FixCoord x, FixCoord y, FixCoord ascent,
                                               FixCoord descent)
{
    setShownRect({x - HalfCaretWidth, y - ascent, x + HalfCaretWidth, y + descent});
    caretPoint = {x, y};
    resolvedStyle = beside.inheritedStyle;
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
    selection.setSelectionParametersForCaret(box, x + beside, y, ascent, descent);
}

void Selection::addBoundingBoxToShownRect(Box const& added, FixCoord x, FixCoord y)
{
    const Rect bounds = added.boundingRect(x, y);
    if (isShownRectKnown) {
        shownRect.unionWith(bounds);
        return;
    }
    setShownRect(bounds);
    caretPoint = {x, y};
    resolvedStyle = added.inheritedStyle;
    if (type != Phantom) {
        const BoxContext context = withoutTransparentWrappers(added).type().childContext;
        type = context == BoxContext::Typeset ? Rectangle : GraphicsBoxRange;
    }
    setTransformFor(added);
}

bool Selection::addBoxToShownRectIfSelected(Box const& candidate, int position, FixCoord x, FixCoord y)
{
    const int end = position + candidate.characterCount;
    const bool isWhole = segmentCount() == 1 && left() == position && right() == end;
    if (isWhole || (!needsRecollect && segments.contains(position, end))) {
        addBoundingBoxToShownRect(candidate, x, y);
        return true;
    }
    return left() != last() && (last() == position || left() == end);
}

void Selection::addRectToShownRect(Rect const& rect)
{
    if (isShownRectKnown)
        shownRect.unionWith(rect);
    else
        setShownRect(rect);
}

void Selection::setShownRect(Rect const& rect)
{
    shownRect = rect;
    isShownRectKnown = true;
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
    CoordinateFrames frames;
    BoxComputeRootOffset(&selected, frames);
    baseTransform = frames.frame().device;
}

Rect Selection::screenBounds() const
{
    Rect bounds = screenRects[0];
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
        return InvertedRect;
    }
}

void Selection::offsetGeometry(FixCoord dx, FixCoord dy)
{
    const bool hasCaret = isCaret() || (type >= Rectangle && type <= Rectangle3);
    if (hasCaret) {
        caretPoint.y += dy;
        for (Rect& rect : screenRects)
            if (rect != InvertedRect)
                OffsetRect(rect, dx, dy);
    }
    Transform2D shift;
    shift.translate(FixCoordToPoints(dx), FixCoordToPoints(dy));
    baseTransform.conjugate(shift);
    offset = {offset.x + dx, offset.y + dy};
}

namespace {

// The elements of graphics that say of themselves that they are selected.
class SelectedElements final : public PositionWalk
{
public:
    explicit SelectedElements(Selection& selection) : selection(selection) {}

    bool visit(Box& box, int position) override
    {
        if (box.is(BoxFlag::GraphicElement) && box.is(BoxFlag::Leaf) &&
            selection.segments.contains(position, position + box.characterCount))
            found.include(position, position + box.characterCount);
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
    restructureAndCompute(RetryNearest);
}

void Selection::drawCaret(Graphics& graphics) const
{
    Font const* const font = root && root->resolvedStyle ? root->resolvedStyle->font : GetDefaultFont();
    const bool isTransformed = !baseTransform.isIdentity();
    if (isTransformed) {
        graphics.gsave();
        graphics.concatTransform(baseTransform);
    }
    PaintCaret(graphics, screenRects[0], GetFontExactMagnification(font));
    if (isTransformed)
        graphics.grestore();
}

// Style boxes and adjustments.

PassThroughStack& Selection::styleWrappers()
{
    if (!wrappers)
        wrappers = std::make_unique<PassThroughStack>();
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
    if (wrapper.is(BoxFlag::PassThrough))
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
    MarkCellStyleInUse(resolvedStyle);
    for (Box const* const each : {static_cast<Box const*>(root), static_cast<Box const*>(box)})
        if (each)
            MarkBoxStylesInUse(*each);
    if (wrappers)
        wrappers->markStylesInUse();
}
