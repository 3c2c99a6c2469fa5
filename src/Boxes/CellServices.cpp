#include "Boxes/CellServices.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxesAlone.h"
#include "Boxes/BoxWalks.h"
#include "Drawing/DrawingCalls.h"
#include "Foundation/Assertions.h"
#include "Foundation/InternedStrings.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"

#include <string_view>

namespace {

constexpr FixCoord RoomAtRightEnd = 4 * FixCoordsPerPoint;

BoxesAlone const alone;
CellServices const* services = &alone;

}

CellStyle* BoxesAlone::environmentStyle(Place const&) const
{
    return GetBaseCellStyle();
}

std::vector<CellStyle*> BoxesAlone::outerStyles(Place const&) const
{
    return {GetGlobalCellStyle(), GetSessionCellStyle()};
}

void SetCellServices(CellServices const* newServices)
{
    services = newServices ? newServices : &alone;
}

CellServices const& GetCellServices()
{
    return *services;
}

FixCoord FormulaWidth(FixCoord cellWidth)
{
    return cellWidth > RoomAtRightEnd ? cellWidth - RoomAtRightEnd : cellWidth;
}

FixCoord ContentFormatWidth(Place const& place)
{
    return FormulaWidth(GetCellServices().formatWidth(place));
}

CellStyle* CombineNamedStyle(EvaluationContext& context, CellStyle* style, char const* name)
{
    using namespace std::string_view_literals;
    if (!name || name == "None"sv || name == "Automatic"sv)
        return style;
    CellStyle* const named = GetCellServices().namedStyle(context.place(), name);
    return named ? CombineCellStyles(&context, style, named, nullptr, StyleCombination::BothValues, true)
                 : style;
}

void FillBackgroundRect(Graphics& graphics, Place const& place, Rect const& rect, TypedColor const& color)
{
    PaintBackgroundRect(graphics, rect, color, GetCellServices().windowFrame(place));
}

void RedrawCellContent(Graphics& graphics, BoxDataBox& box, Rect const& rect, Place const& place)
{
    const ClipScope clip(graphics, rect);
    const Rect whole = {FloorToPoint(rect.left), FloorToPoint(rect.top), CeilToPoint(rect.right),
                        CeilToPoint(rect.bottom)};
    Font const* const font = box.resolvedStyle ? box.resolvedStyle->font : GetDefaultFont();
    FillBackgroundRect(graphics, place, whole, font->background);
    DrawBox(graphics, box, 0, 0, place, whole);
}
