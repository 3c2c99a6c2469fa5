#include "Text/TextFont.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"

sNoteFont* TextFont(sCellStyle const* style)
{
    sNoteFont* const font = style->font;
    return GetRunningTextFont(font->compatibility == CompatibilityType::Normal
                                  ? font
                                  : SetNoteFontSize(font, GetNoteFontSize(font) * 2 / 3));
}
