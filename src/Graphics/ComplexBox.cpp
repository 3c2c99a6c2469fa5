#include "Graphics/ComplexBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/NoteStream.h"
#include "Graphics/GraphEditNaryBox.h"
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
    GraphCoordArray& points = static_cast<ComplexBox&>(*box).points;
    points = GraphCoordArray(isInSpace ? 3 : 2);
    points.setWritten(std::move(coordinates));
    return box;
}

void ComplexBox::setPlaces(std::span<ExprRef const> places)
{
    points.setWritten(places.front());
    set(BoxMark::NeedsFormat);
    markForFormat(*child());
}

void ComplexBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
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
void ComplexBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    SYPutFunction(link, type().name, 2 + CountOptionsToWrite(*this));
    points.written()->putToLink(link);
    child()->writeToSynaptor(link, info);
    PutBoxOptions(*this, link);
}

void ComplexBox::writeArgumentsToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    FullFormToNoteStream(points.written(), stream, info.precedence);
    WriteStringToNoteStream(stream, ", ");
    child()->writeToNoteStream(stream, info);
}

ExprObject const* ComplexBox::vertexColors() const
{
    static_assert(int(GraphicsComplex3DBoxOption::VertexColors) == GraphicsComplexBoxOption::VertexColors);
    return metaclass()->indexedOption(GraphicsComplexBoxOption::VertexColors)->display();
}

ComplexBox const* ComplexAround(Box const& box)
{
    Box const* around = &box;
    while (around && !around->is(BoxTypeNumber::GraphicsComplexBox) && !around->is(BoxFlag::GraphicBoundary))
        around = around->parent;
    const bool isComplex = around && around->is(BoxTypeNumber::GraphicsComplexBox);
    return isComplex ? static_cast<ComplexBox const*>(around) : nullptr;
}

GraphCoordArray const* SharedPointsFor(Box const& box)
{
    ComplexBox const* const complex = ComplexAround(box);
    return complex ? &complex->sharedPoints() : nullptr;
}
