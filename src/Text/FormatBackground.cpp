#include "Text/FormatBackground.h"

#include "Options/CellStyle.h"
#include "Options/NoteFont.h"

namespace {

constexpr RGBColor White{0xFFFF, 0xFFFF, 0xFFFF};

RGBColor laidOver(sCellStyle const* style, RGBColor const& below)
{
    TypedColor color;
    const bool isColored = style && GetNoteFontTypedBackground(style->font, color) && color.isColor();
    return isColored ? TypedColorBlendToRGBColor(color, below) : below;
}

}

TypedColor FormatBackgroundColor(sCellStyle const* notebook, sCellStyle const* cell)
{
    return TypedColor(laidOver(cell, laidOver(notebook, White)));
}
