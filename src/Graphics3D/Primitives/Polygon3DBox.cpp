#include "Graphics3D/Primitives/Polygon3DBox.h"

#include "Boxes/BoxOptionPlaces.h"
#include "Expressions/BuiltinSymbols.h"
#include "Graphics3D/Primitives/GraphicsComplex3DBox.h"
#include "Graphics3D/SceneLooks.h"

namespace {

// For one polygon among several the lists stand in a list.
ExprObject const* valuesFor(ExprObject const* option, int list, int listCount)
{
    const bool isNested = listCount > 1 && option->isList() && option->length() > list;
    return isNested ? option->part(list + 1) : option;
}

template <class Value>
std::vector<Value> chosen(std::span<Value const> values, std::span<int const> numbers, int pointCount)
{
    std::vector<Value> found;
    for (const int number : numbers)
        if (!values.empty() && number >= 0 && number < pointCount)
            found.push_back(std::size_t(number) < values.size() ? values[std::size_t(number)] : Value());
    return found;
}

}

std::vector<Vector3> ReadVertexNormals(ExprObject const* list)
{
    std::vector<Vector3> normals;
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
                              ? Vector3{normal->partReal(1), normal->partReal(2), normal->partReal(3)}
                              : Vector3{});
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

std::vector<Primitive3DBox::Points> Polygon3DBox::outlines(PlotBox const& box) const
{
    std::vector<Points> closed = Primitive3DBox::outlines(box);
    for (Points& outline : closed)
        if (outline.size() > 2)
            outline.push_back(outline.front());
    return closed;
}

void Polygon3DBox::addElements(SceneBuilder& builder) const
{
    builder.setSurface(SurfaceStyleFrom(resolvedStyle, builder.getBox()));
    ExprObject const* const colorOption =
        optionValues()->indexedOption(Polygon3DBoxOption::VertexColors)->display();
    ExprObject const* const normalOption =
        optionValues()->indexedOption(Polygon3DBoxOption::VertexNormals)->display();
    const bool isPlain = colorOption == BuiltinSymbol(Symbol::None);
    GraphicsComplex3DBox const* const complex = complexAround();
    const int count = listCount();
    for (int list = 0; list < count; ++list) {
        std::vector<TypedColor> colors = ReadVertexColors(valuesFor(colorOption, list, count));
        std::vector<Vector3> normals = ReadVertexNormals(valuesFor(normalOption, list, count));
        const bool isNumbered = complex && !numbers(list).empty();
        if (isNumbered && !isPlain && colors.empty() && normals.empty()) {
            builder.addPolygon(complex->nameInScene(), numbers(list));
            continue;
        }
        // What it does not say itself, its complex does.
        if (isNumbered && colors.empty() && !isPlain)
            colors = chosen(complex->pointsInScene().colors, numbers(list), complex->pointCount());
        if (isNumbered && normals.empty())
            normals = chosen(complex->pointsInScene().normals, numbers(list), complex->pointCount());
        builder.addPolygon({points(list, builder.getBox()), normals, colors});
    }
}
