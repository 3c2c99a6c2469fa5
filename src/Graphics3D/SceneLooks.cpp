#include "Graphics3D/SceneLooks.h"

#include "Expressions/BuiltinSymbols.h"
#include "Graphics3D/Lighting.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

using enum StyleOption;

SceneLength lengthFrom(CellStyle const* style, StyleOption option)
{
    LengthValue const& length = GetStyleLengthCoefficients(style, option);
    return length.points != 0 ? SceneLength{length.points} : SceneLength{length.scaled + length.user, true};
}

bool isSmooth(CellStyle const* style)
{
    return GetCellStyleBool(style, Antialiasing);
}

SceneLength dashFrom(ExprObject const* dash, bool isAbsolute)
{
    constexpr std::pair<Symbol, double> names[] = {{Symbol::Tiny, 2},
                                                   {Symbol::Small, 4},
                                                   {Symbol::Medium, 8},
                                                   {Symbol::Automatic, 8},
                                                   {Symbol::Large, 16}};
    for (auto const& [name, length] : names)
        if (dash == BuiltinSymbol(name))
            return {length};
    if (dash->isCallOf(Symbol::Absolute, 1))
        return {dash->partReal(1)};
    return {dash->realValue(), !isAbsolute};
}

std::vector<SceneLength> dashesFrom(CellStyle const* style, StyleOption option)
{
    ExprObject const* dashes = GetCellStyleExpr(style, option);
    const bool isAbsolute = dashes->isCallOf(Symbol::Absolute, 1) && dashes->part(1)->isList();
    if (isAbsolute)
        dashes = dashes->part(1);
    std::vector<SceneLength> lengths;
    if (dashes->isList())
        for (int i = 1; i <= dashes->length(); ++i)
            lengths.push_back(dashFrom(dashes->part(i), isAbsolute));
    else if (dashes != BuiltinSymbol(Symbol::None))
        lengths.push_back(dashFrom(dashes, isAbsolute));
    const bool isVisible =
        std::ranges::any_of(lengths, [](SceneLength const& dash) { return dash.value > 0; });
    return isVisible ? lengths : std::vector<SceneLength>();
}

LineStyle lineFrom(CellStyle const* style, StyleOption color, StyleOption opacity, StyleOption thickness,
                   StyleOption dashing)
{
    return {SceneColor(TypedColorToRGBColor(GetCellStyleColor(style, color))),
            GetCellStyleDouble(style, opacity), lengthFrom(style, thickness), dashesFrom(style, dashing),
            isSmooth(style)};
}

}

SurfaceStyle SurfaceStyleFrom(CellStyle const* style, PlotBox const& box)
{
    SurfaceStyle surface;
    surface.front = SurfaceLook(
        GetCellStyleColor(style, FrontFaceColor), GetCellStyleColor(style, FrontFaceGlowColor),
        GetCellStyleColor(style, FrontFaceSpecularColor),
        GetCellStyleDouble(style, FrontFaceSpecularExponent), GetCellStyleDouble(style, FrontFaceOpacity));
    surface.back = SurfaceLook(
        GetCellStyleColor(style, BackFaceColor), GetCellStyleColor(style, BackFaceGlowColor),
        GetCellStyleColor(style, BackFaceSpecularColor), GetCellStyleDouble(style, BackFaceSpecularExponent),
        GetCellStyleDouble(style, BackFaceOpacity));
    surface.front.isDrawn = GetCellStyleBool(style, DrawFrontFaces);
    surface.back.isDrawn = GetCellStyleBool(style, DrawBackFaces);
    surface.antialiasing = isSmooth(style);
    if (GetCellStyleBool(style, DrawEdges))
        surface.edges = lineFrom(style, EdgeColor, EdgeOpacity, EdgeThickness, EdgeDashing);
    if (ExprObject const* const lights = GetCellStyleExpr(style, Lighting);
        lights != BuiltinSymbol(Symbol::Automatic))
        surface.lighting = std::make_shared<SceneLighting>(ReadLighting(lights, box, false));
    return surface;
}

LineStyle LineStyleFrom(CellStyle const* style)
{
    return lineFrom(style, GraphicsColor, Opacity, Thickness, Dashing);
}

DotStyle DotStyleFrom(CellStyle const* style)
{
    return {SceneColor(TypedColorToRGBColor(GetCellStyleColor(style, GraphicsColor))),
            GetCellStyleDouble(style, Opacity), lengthFrom(style, PointSize), isSmooth(style)};
}
