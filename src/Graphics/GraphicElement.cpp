#include "Graphics/GraphicElement.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Editing/Selection.h"
#include "Graphics/GraphicList.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/ShapeTools.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <utility>
#include <vector>

GraphicElement* AsGraphicElement(Box* box)
{
    return box->is(BoxFlag::GraphicElement) ? dynamic_cast<GraphicElement*>(box) : nullptr;
}

GraphicElement const* AsGraphicElement(Box const* box)
{
    return AsGraphicElement(const_cast<Box*>(box));
}

void GraphicElement::findPlotRange(PlotRangeProbe& probe) const
{
    ForEachElementIn(*this, [&probe](GraphicElement const& box) { box.findPlotRange(probe); });
}

void GraphicElement::findImageRange(ImageRangeProbe& probe) const
{
    ForEachElementIn(*this, [&probe](GraphicElement const& box) { box.findImageRange(probe); });
}

void GraphicElement::place(FormatPass& info)
{
    Rect around = InvertedRect;
    ForEachElementIn(*this, [&](GraphicElement& box) {
        box.place(info);
        if (Rect const& part = box.extent; part != EmptyRect)
            around.unionWith(part);
    });
    extent = around == InvertedRect ? EmptyRect : around;
}

void GraphicElement::addTo(SceneBuilder& builder) const
{
    ForEachElementIn(*this, [&builder](GraphicElement const& box) { box.addTo(builder); });
}

void GraphicElement::addFeatures(GraphicFeatures& features) const
{
    ForEachElementIn(*this, [&features](GraphicElement const& box) { box.addFeatures(features); });
}

Rect GraphicElement::boundingRect(FixCoord x, FixCoord y) const
{
    Rect rect = extent;
    OffsetRect(rect, x, y);
    return rect;
}

bool GraphicElement::containsPoint(Point point, FixCoord margin) const
{
    Rect rect = extent;
    InsetRect(rect, -margin, -margin);
    return rect.contains(point);
}

bool GraphicElement::equal(Box const& other, BoxComparison how) const
{
    return typeNumber() == other.typeNumber() && writtenArguments() == other.writtenArguments() &&
           (!how.isStrict || optionValues() == other.optionValues()) && Box::equal(other, how);
}

// Selecting.

namespace {

// Calls the function with each child that the selection meets, until it answers false.
template <class Function>
void forEachSelectedChild(Box const& box, Selection const& selection, int position, Function const& function)
{
    std::vector<ChildOffsets> offsets(std::size_t(box.childCount()));
    box.childOffsets(offsets);
    for (int i = 0; i < box.childCount(); ++i) {
        Box const* const child = box.child(i);
        const int start = position + offsets[std::size_t(i)].characters;
        if (child && selection.segments.intersects(start, start + child->characterCount) &&
            !function(*child, start))
            return;
    }
}

// Groups and insets of which only a part is selected. Lists and directives hold nothing together.
void gatherCutUnits(Box const& box, Selection const& selection, int position,
                    std::vector<SelectionSegment>& cut)
{
    forEachSelectedChild(box, selection, position, [&](Box const& child, int start) {
        const int end = start + child.characterCount;
        if (selection.segments.contains(start, end))
            return true;
        if (child.childCount() > 0 && child.type().charactersBefore > 0)
            cut.push_back({start, end});
        else
            gatherCutUnits(child, selection, start, cut);
        return true;
    });
}

}

bool GraphicElement::adjustSelection(Selection& selection, int position) const
{
    const int end = position + characterCount;
    if (selection.segments.first() == selection.segments.last())
        return Box::adjustSelection(selection, position);
    if (selection.segments.last() < position || selection.segments.first() > end) {
        selection.type = Outside;
        return false;
    }
    if (selection.segments.contains(position, end))
        return true;
    const bool crossesStart = selection.segments.first() <= position && type().charactersBefore > 0;
    const bool crossesEnd = selection.segments.last() >= end && type().charactersAfter > 0;
    if (crossesStart || crossesEnd) {
        selection.segments.include(position, end);
        return true;
    }
    Box const* holder = nullptr;
    int start = 0;
    forEachSelectedChild(*this, selection, position, [&](Box const& child, int at) {
        if (selection.segments.isWithin(at, at + child.characterCount)) {
            holder = &child;
            start = at;
        }
        return !holder;
    });
    if (holder)
        return holder->adjustSelection(selection, start);
    std::vector<SelectionSegment> cut;
    gatherCutUnits(*this, selection, position, cut);
    for (SelectionSegment const& whole : cut)
        selection.segments.include(whole.left, whole.right);
    return true;
}

bool GraphicElement::selectionAllowed(Selection const& selection, int position) const
{
    if (selection.segments.first() == selection.segments.last())
        return Box::selectionAllowed(selection, position);
    bool isAllowed = IsFreelySelectable(resolvedStyle);
    forEachSelectedChild(*this, selection, position, [&](Box const& child, int start) {
        if (selection.segments.isStrictlyWithin(start, start + child.characterCount))
            isAllowed = child.selectionAllowed(selection, start);
        return true;
    });
    return isAllowed;
}

void GraphicElement::computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                                FixCoord y) const
{
    if (selection.segments.first() == selection.segments.last())
        return Box::computeSelectionParameters(selection, position, x, y);
    if (selection.addBoxToShownRectIfSelected(*this, position, x, y))
        return;
    if (childCount() == 0)
        return selection.addBoundingBoxToShownRect(*this, x, y);
    forEachSelectedChild(*this, selection, position, [&](Box const& child, int start) {
        child.computeSelectionParameters(selection, start, x, y);
        return true;
    });
}

void MoveSelectionBehind(FormatPass& info, int place, int change)
{
    if (info.selection && change != 0)
        info.selection->segments.moveBehind(place + std::min(change, 0), change);
}

// Primitives.

namespace {

// What stands in a transformation moves with that.
bool isPlotUnmoved(Box const& box)
{
    Box const* around = box.parent;
    while (around && !around->isGraphicsRoot() && !around->is(BoxTypeNumber::GeometricTransformationBox))
        around = around->parent;
    return around && around->isGraphicsRoot() && static_cast<GraphicRoot const*>(around)->isUnmoved();
}

}

void PrimitiveBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const int before = characterCount;
    hasExtent = false;
    update(frame);
    recomputeMarks();
    MoveSelectionBehind(*info, offset + before, characterCount - before);
}

void PrimitiveBox::place(FormatPass& info)
{
    if (hasExtent && isPlotUnmoved(*this))
        return;
    hasExtent = true;
    ShapeExtent measured(info.coordinateFrames(), resolvedStyle);
    shape(info.coordinateFrames(), measured);
    setExtent(measured.rect());
}

void PrimitiveBox::recomputeMarks()
{
    GraphicElement::recomputeMarks();
    characterCount += coordinateCharacters();
}

bool PrimitiveBox::draw(int, int, int, DrawingWalk& data)
{
    if (isHidden())
        return false;
    ShapePainter painter(data.graphics, *data.frames, resolvedStyle);
    shape(*data.frames, painter);
    return false;
}

void PrimitiveBox::addFeatures(GraphicFeatures& features) const
{
    using enum StyleOption;
    for (const StyleOption opacity : {Opacity, FrontFaceOpacity})
        features.isTranslucent |= GetCellStyleDouble(resolvedStyle, opacity) < 1;
    features.isTranslucent |= HasEdge(resolvedStyle) && GetCellStyleDouble(resolvedStyle, EdgeOpacity) < 1;
}

bool PrimitiveBox::flatten(int position, FlatteningWalk& data)
{
    data.padTo(position + characterCount);
    return false;
}

// With a box inside.

void ElementWithContent::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (frame.needsFormat())
        frame.formatChildren();
}

bool ElementWithContent::replace(BoxSlot&, int left, int right, BoxSlot& replacement,
                                 CharacterRange& selected, EditReport* update)
{
    const int start = characterOffsetToChild(0), end = start + child()->characterCount;
    const bool isEmptied = !replacement && left <= start && end <= right;
    if (left < start || end < right || isEmptied)
        return false;
    ReplaceInContent(*this, left, right, replacement, selected, update);
    return true;
}
