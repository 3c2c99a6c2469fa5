#include "Graphics/GraphEditBox.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Traversal.h"
#include "Editing/Selection.h"
#include "Graphics/ShapeTools.h"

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

void PrimitiveBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const int before = nChars;
    update(frame);
    recomputeFlags();
    MoveSelectionBehind(*info, offset + before, nChars - before);
}

void PrimitiveBox::place(FormatInfo& info)
{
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
    ShapePainter painter(data.graphics, *data.world, cstyle);
    shape(*data.world, painter);
    return false;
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
