#include "Graphics/GraphEditBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Traversal.h"
#include "Editing/Selection.h"
#include "Graphics/GraphEditRootBox.h"
#include "Graphics/ShapeTools.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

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

void MoveSelectionBehind(FormatInfo& info, int place, int change)
{
    if (info.selection && change != 0)
        info.selection->segments.moveBehind(place, change);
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

bool PrimitiveBox::equal(Box const& other, bool, bool) const
{
    return typeNumber() == other.typeNumber() && writtenArguments() == other.writtenArguments();
}

// With a box inside.

void ChildedPrimitiveBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (frame.needsFormat())
        frame.formatChildren();
}
