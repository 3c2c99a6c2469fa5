#include "Boxes/CellServices.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxesAlone.h"
#include "Boxes/Traversal.h"
#include "Drawing/GFX.h"
#include "Foundation/Assertions.h"
#include "Foundation/InternedStrings.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"

#include <string_view>

namespace {

constexpr FixCoord RoomAtRightEnd = 4 * FixCoordsPerPoint;

BoxesAlone const alone;
CellServices const* services = &alone;

}

sCellStyle* BoxesAlone::environmentStyle(Place const&) const
{
    return GetBaseCellStyle();
}

std::vector<sCellStyle*> BoxesAlone::outerStyles(Place const&) const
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

sCellStyle* CombineNamedStyle(EvaluationContext& context, sCellStyle* style, char const* name)
{
    using namespace std::string_view_literals;
    if (!name || name == "None"sv || name == "Automatic"sv)
        return style;
    sCellStyle* const named = GetCellServices().namedStyle(context.place(), name);
    return named ? CombineCellStyles(&context, style, named, nullptr, StyleCombination::BothValues, true)
                 : style;
}

void FillBackgroundRect(NGraphics& graphics, Place const& place, NRect const& rect, TypedColor const& color)
{
    GFXFillBackgroundRect(graphics, rect, color, GetCellServices().windowFrame(place));
}

void QuorEditBoxRedraw(NGraphics& graphics, BoxDataBox& box, NRect const& rect, Place const& place)
{
    const ClipScope clip(graphics, rect);
    const NRect whole = {FloorToPoint(rect.left), FloorToPoint(rect.top), CeilToPoint(rect.right),
                         CeilToPoint(rect.bottom)};
    sNoteFont const* const font = box.cstyle ? box.cstyle->font : GetDefaultNoteFont();
    FillBackgroundRect(graphics, place, whole, font->background);
    DrawBox(graphics, box, 0, 0, place, whole);
}
