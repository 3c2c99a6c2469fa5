#include "Graphics/GraphEditBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Traversal.h"
#include "Editing/Selection.h"
#include "Graphics/GraphEditNaryBox.h"
#include "Graphics/GraphEditRootBox.h"
#include "Graphics/ShapeTools.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <utility>
#include <vector>

GraphEditBox* AsGraphEditBox(Box* box)
{
    return box->is(BoxFlag::GraphEdit) ? dynamic_cast<GraphEditBox*>(box) : nullptr;
}

GraphEditBox const* AsGraphEditBox(Box const* box)
{
    return AsGraphEditBox(const_cast<Box*>(box));
}

void GraphEditBox::findPlotRange(PlotRangeProbe& probe) const
{
    ForEachInGraphic(*this, [&probe](GraphEditBox const& box) { box.findPlotRange(probe); });
}

void GraphEditBox::findImageRange(ImageRangeProbe& probe) const
{
    ForEachInGraphic(*this, [&probe](GraphEditBox const& box) { box.findImageRange(probe); });
}

void GraphEditBox::place(FormatInfo& info)
{
    NRect around = InvertedNRect;
    ForEachInGraphic(*this, [&](GraphEditBox& box) {
        box.place(info);
        if (NRect const& part = box.extent; part != EmptyRect)
            around.unionWith(part);
    });
    extent = around == InvertedNRect ? EmptyRect : around;
}

void GraphEditBox::addTo(SceneBuilder& builder) const
{
    ForEachInGraphic(*this, [&builder](GraphEditBox const& box) { box.addTo(builder); });
}

void GraphEditBox::addFeatures(GraphicFeatures& features) const
{
    ForEachInGraphic(*this, [&features](GraphEditBox const& box) { box.addFeatures(features); });
}

NRect GraphEditBox::boundingRect(FixCoord x, FixCoord y) const
{
    NRect rect = extent;
    OffsetNRect(rect, x, y);
    return rect;
}

bool GraphEditBox::containsPoint(NPoint point, FixCoord margin) const
{
    NRect rect = extent;
    InsetNRect(rect, -margin, -margin);
    return rect.contains(point);
}

bool GraphEditBox::equal(Box const& other, bool isStrict, bool ignoresCase) const
{
    return typeNumber() == other.typeNumber() && writtenArguments() == other.writtenArguments() &&
           (!isStrict || metaclass() == other.metaclass()) && Box::equal(other, isStrict, ignoresCase);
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
        if (child && selection.segments.intersects(start, start + child->nChars) && !function(*child, start))
            return;
    }
}

// Groups and insets of which only a part is selected. Lists and directives hold nothing together.
void gatherCutUnits(Box const& box, Selection const& selection, int position,
                    std::vector<SelectionSegment>& cut)
{
    forEachSelectedChild(box, selection, position, [&](Box const& child, int start) {
        const int end = start + child.nChars;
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

bool GraphEditBox::adjustSelection(Selection& selection, int position) const
{
    const int end = position + nChars;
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
        if (selection.segments.isWithin(at, at + child.nChars)) {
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

bool GraphEditBox::selectionAllowed(Selection const& selection, int position) const
{
    if (selection.segments.first() == selection.segments.last())
        return Box::selectionAllowed(selection, position);
    bool isAllowed = IsFreelySelectable(cstyle);
    forEachSelectedChild(*this, selection, position, [&](Box const& child, int start) {
        if (selection.segments.isStrictlyWithin(start, start + child.nChars))
            isAllowed = child.selectionAllowed(selection, start);
        return true;
    });
    return isAllowed;
}

void GraphEditBox::computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                              FixCoord y) const
{
    if (selection.segments.first() == selection.segments.last())
        return Box::computeSelectionParameters(selection, position, x, y);
    if (selection.addBoxToVirRectIfSelected(*this, position, x, y))
        return;
    if (childCount() == 0)
        return selection.addBoundingBoxToVirRect(*this, x, y);
    forEachSelectedChild(*this, selection, position, [&](Box const& child, int start) {
        child.computeSelectionParameters(selection, start, x, y);
        return true;
    });
}

void MoveSelectionBehind(FormatInfo& info, int place, int change)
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
    return around && around->isGraphicsRoot() && static_cast<GraphEditRootBox const*>(around)->isUnmoved();
}

}

void PrimitiveBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const int before = nChars;
    hasExtent = false;
    update(frame);
    recomputeFlags();
    MoveSelectionBehind(*info, offset + before, nChars - before);
}

void PrimitiveBox::place(FormatInfo& info)
{
    if (hasExtent && isPlotUnmoved(*this))
        return;
    hasExtent = true;
    ShapeExtent measured(info.drawingWorld(), cstyle);
    shape(info.drawingWorld(), measured);
    setExtent(measured.rect());
}

void PrimitiveBox::recomputeFlags()
{
    GraphEditBox::recomputeFlags();
    nChars += coordinateCharacters();
}

bool PrimitiveBox::drawFunc(int, int, int, DrawData& data)
{
    if (isHidden())
        return false;
    ShapePainter painter(data.graphics, *data.world, cstyle);
    shape(*data.world, painter);
    return false;
}

void PrimitiveBox::addFeatures(GraphicFeatures& features) const
{
    using enum CellStyleCommand;
    for (const CellStyleCommand opacity : {Opacity, FrontFaceOpacity})
        features.isTranslucent |= GetCellStyleDouble(cstyle, opacity) < 1;
    features.isTranslucent |= HasEdge(cstyle) && GetCellStyleDouble(cstyle, EdgeOpacity) < 1;
}

bool PrimitiveBox::flattenTreeFunc(int position, FlattenTreeData& data)
{
    data.padTo(position + nChars);
    return false;
}

// With a box inside.

void ChildedPrimitiveBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (frame.needsFormat())
        frame.formatChildren();
}

bool ChildedPrimitiveBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement,
                                  CharacterRange& selected, UpdateInfo* update)
{
    const int start = ncharOffsetToChild(0), end = start + child()->nChars;
    const bool isEmptied = !replacement && left <= start && end <= right;
    if (left < start || end < right || isEmptied)
        return false;
    ReplaceInContent(*this, left, right, replacement, selected, update);
    return true;
}
