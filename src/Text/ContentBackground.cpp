#include "Text/ContentBackground.h"

#include "Options/CellStyle.h"
#include "Options/Font.h"

namespace {

constexpr RGBColor White{0xFFFF, 0xFFFF, 0xFFFF};

RGBColor laidOver(CellStyle const* style, RGBColor const& below)
{
    TypedColor color;
    const bool isColored = style && GetFontTypedBackground(style->font, color) && color.isColor();
    return isColored ? TypedColorBlendToRGBColor(color, below) : below;
}

}

TypedColor ContentBackground(CellStyle const* notebook, CellStyle const* cell)
{
    return TypedColor(laidOver(cell, laidOver(notebook, White)));
}
