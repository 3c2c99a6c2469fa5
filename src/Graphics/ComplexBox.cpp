#include "Graphics/ComplexBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Graphics/GraphicList.h"
#include "Synaptor/Synaptor.h"

#include <utility>

namespace {

void markForFormat(Box& box)
{
    box.set(BoxMark::NeedsFormat);
    for (BoxSlot const& child : box.children())
        if (child)
            markForFormat(*child);
}

}

BoxSlot ComplexBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    ExprRef coordinates = arguments.readExpr();
    BoxSlot content = ReadGraphicsContent(arguments);
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
    const bool isInSpace = arguments.type().childContext == BoxContext::Graphics3D;
    CoordinateArray& points = static_cast<ComplexBox&>(*box).points;
    points = CoordinateArray(isInSpace ? 3 : 2);
    points.setWritten(std::move(coordinates));
    return box;
}

void ComplexBox::setPlaces(std::span<ExprRef const> places)
{
    points.setWritten(places.front());
    set(BoxMark::NeedsFormat);
    markForFormat(*child());
}

void ComplexBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    if (points.update(*this, *info))
        markForFormat(*child());
    updatePlaces();
    frame.formatChildren();
}

// The points come first.
void ComplexBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    SYPutFunction(link, type().name, 2 + CountOptionsToWrite(*this));
    points.written()->putToLink(link);
    child()->writeToLink(link, info);
    PutBoxOptions(*this, link);
}

void ComplexBox::writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    WriteExprToTextStream(points.written(), stream, info.precedence);
    WriteStringToTextStream(stream, ", ");
    child()->writeToTextStream(stream, info);
}

ExprObject const* ComplexBox::vertexColors() const
{
    static_assert(int(GraphicsComplex3DBoxOption::VertexColors) == GraphicsComplexBoxOption::VertexColors);
    return optionValues()->indexedOption(GraphicsComplexBoxOption::VertexColors)->display();
}

ComplexBox const* ComplexAround(Box const& box)
{
    Box const* around = &box;
    while (around && !around->is(BoxTypeNumber::GraphicsComplexBox) && !around->is(BoxFlag::GraphicBoundary))
        around = around->parent;
    const bool isComplex = around && around->is(BoxTypeNumber::GraphicsComplexBox);
    return isComplex ? static_cast<ComplexBox const*>(around) : nullptr;
}

CoordinateArray const* SharedPointsFor(Box const& box)
{
    ComplexBox const* const complex = ComplexAround(box);
    return complex ? &complex->sharedPoints() : nullptr;
}
