#include "Graphics3D/Primitives/GraphicsComplex3DBox.h"

#include "Boxes/BoxOptionPlaces.h"
#include "Foundation/Temporarily.h"
#include "Graphics3D/Primitives/Polygon3DBox.h"

void GraphicsComplex3DBox::updatePlaces()
{
    places.clear();
    if (sharedPoints().packedReals().empty())
        sharedPoints().forEachPoint([this](GraphicCoordinate const& point, int) { places.push_back(point); });
}

Vector3 GraphicsComplex3DBox::place(int number, PlotBox const& box) const
{
    if (!places.empty())
        return Primitive3DBox::placeOf(places[std::size_t(number)], box);
    double const* const numbers = sharedPoints().packedReals().data() + 3 * std::ptrdiff_t(number);
    return {numbers[0], numbers[1], numbers[2]};
}

void GraphicsComplex3DBox::addTo(SceneBuilder& builder) const
{
    std::vector<Vector3> all;
    for (int i = 0; i < pointCount(); ++i)
        all.push_back(place(i, builder.getBox()));
    const std::vector<Vector3> normals = ReadVertexNormals(
        optionValues()->indexedOption(GraphicsComplex3DBoxOption::VertexNormals)->display());
    const std::vector<TypedColor> colors =
        ReadVertexColors(optionValues()->indexedOption(GraphicsComplex3DBoxOption::VertexColors)->display());
    const Temporarily shared(scenePoints, {all, normals, colors});
    sceneName = builder.addSharedPoints(scenePoints);
    GraphicElement::addTo(builder);
}
