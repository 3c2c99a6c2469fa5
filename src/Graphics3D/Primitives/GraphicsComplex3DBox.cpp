#include "Graphics3D/Primitives/GraphicsComplex3DBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/NoteStream.h"
#include "Graphics/GraphEditNaryBox.h"
#include "Graphics3D/Primitives/Polygon3DBox.h"
#include "Synaptor/Synaptor.h"

namespace {

enum ComplexOption
{
    VertexColors = 3,
    VertexNormals
};

}

BoxSlot GraphicsComplex3DBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    ExprRef coordinates = arguments.readExpr();
    BoxSlot content = ReadGraphicsContent(arguments);
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
    static_cast<GraphicsComplex3DBox&>(*box).points.setWritten(std::move(coordinates));
    return box;
}

void GraphicsComplex3DBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    points.update(*this, *info);
    places.clear();
    if (points.packedReals().empty())
        points.forEachPoint([this](GraphCoordinate const& point, int) { places.push_back(point); });
    frame.formatChildren();
}

GTVector GraphicsComplex3DBox::place(int number, PlotBox const& box) const
{
    if (!places.empty())
        return Primitive3DBox::placeOf(places[std::size_t(number)], box);
    double const* const numbers = points.packedReals().data() + 3 * std::ptrdiff_t(number);
    return {numbers[0], numbers[1], numbers[2]};
}

void GraphicsComplex3DBox::addTo(SceneBuilder& builder) const
{
    std::vector<GTVector> all;
    for (int i = 0; i < pointCount(); ++i)
        all.push_back(place(i, builder.getBox()));
    const std::vector<GTVector> normals =
        ReadVertexNormals(metaclass()->indexedOption(VertexNormals)->display());
    const std::vector<TypedColor> colors =
        ReadVertexColors(metaclass()->indexedOption(VertexColors)->display());
    shared = builder.addSharedPoints({all, normals, colors});
    GraphEditBox::addTo(builder);
}

// The points come first.
void GraphicsComplex3DBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    SYPutFunction(link, type().name, 2 + CountOptionsToWrite(*this));
    points.written()->putToLink(link);
    child()->writeToSynaptor(link, info);
    PutBoxOptions(*this, link);
}

void GraphicsComplex3DBox::writeArgumentsToNoteStream(sNoteStream* stream,
                                                      BoxToNoteStreamInfo const& info) const
{
    FullFormToNoteStream(points.written(), stream, info.precedence);
    WriteStringToNoteStream(stream, ", ");
    child()->writeToNoteStream(stream, info);
}
