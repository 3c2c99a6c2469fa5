#include "Text/TextFont.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"

Font* TextFont(CellStyle const* style)
{
    Font* const font = style->font;
    return GetRunningTextFont(font->compatibility == CompatibilityType::Normal
                                  ? font
                                  : SetFontSize(font, GetFontSize(font) * 2 / 3));
}
