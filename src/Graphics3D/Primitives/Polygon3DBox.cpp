#include "Graphics3D/Primitives/Polygon3DBox.h"

#include "Graphics3D/Primitives/GraphicsComplex3DBox.h"
#include "Graphics3D/SceneLooks.h"

namespace {

enum PolygonOption
{
    VertexColors = 2,
    VertexNormals
};

// For one polygon among several the lists stand in a list.
ExprObject const* valuesFor(ExprObject const* option, int list, int listCount)
{
    const bool isNested = listCount > 1 && option->isList() && option->length() > list;
    return isNested ? option->part(list + 1) : option;
}

}

std::vector<GTVector> ReadVertexNormals(ExprObject const* list)
{
    std::vector<GTVector> normals;
    if (!list->isList())
        return normals;
    const std::span<double const> packed = list->packedReals();
    if (list->rank() == 2 && list->dimensions()[1] == 3 && !packed.empty()) {
        for (std::size_t i = 0; i + 2 < packed.size(); i += 3)
            normals.push_back({packed[i], packed[i + 1], packed[i + 2]});
        return normals;
    }
    for (int i = 1; i <= list->length(); ++i) {
        ExprObject const* const normal = list->part(i);
        normals.push_back(normal->isVector(3)
                              ? GTVector{normal->partReal(1), normal->partReal(2), normal->partReal(3)}
                              : GTVector{});
    }
    return normals;
}

std::vector<TypedColor> ReadVertexColors(ExprObject const* list)
{
    std::vector<TypedColor> colors;
    for (int i = 1; list->isList() && i <= list->length(); ++i) {
        TypedColor color;
        colors.push_back(ReadSurfaceColor(list->part(i), color, false) ? color : TypedColor{});
    }
    return colors;
}

void Polygon3DBox::addElements(SceneBuilder& builder) const
{
    builder.setSurface(SurfaceStyleFrom(cstyle, builder.getBox()));
    ExprObject const* const colorOption = metaclass()->indexedOption(VertexColors)->display();
    ExprObject const* const normalOption = metaclass()->indexedOption(VertexNormals)->display();
    GraphicsComplex3DBox const* const complex = complexAround();
    const int count = listCount();
    for (int list = 0; list < count; ++list) {
        const std::vector<TypedColor> colors = ReadVertexColors(valuesFor(colorOption, list, count));
        const std::vector<GTVector> normals = ReadVertexNormals(valuesFor(normalOption, list, count));
        if (complex && colors.empty() && normals.empty() && !numbers(list).empty())
            builder.addPolygon(complex->nameInScene(), numbers(list));
        else
            builder.addPolygon({points(list, builder.getBox()), normals, colors});
    }
}
