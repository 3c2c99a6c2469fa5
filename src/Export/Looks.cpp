#include "Export/Looks.h"

#include "Cells/Layout/CellLengths.h"
#include "Drawing/NGraphics.h"
#include "Expressions/MakeExpr.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellDrawing.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"

using enum CellStyleCommand;

void LookAsOnPaper(Notebook& copy)
{
    sCellStyle* style = SetCellStyleBool(copy.ownStyle(), ShowPageBreaks, true);
    style = SetCellStylePoint(style, WindowSize, {AutomaticLength, AutomaticLength});
    copy.setOwnStyle(CellStyleWithNoteFont(style, SetNoteFontMagnification(style->font, 1)));
}

bool LookAsInDocuments(Notebook& copy)
{
    const bool isDark = HasDarkLook(copy);
    if (isDark)
        copy.setOwnStyle(
            SetCellStyleExpr(copy.ownStyle(), ScreenStyleEnvironment, MakeStringExpr("Working").get(), true));
    return isDark;
}

void FillPage(NGraphics& graphics, Notebook& copy, NRect const& page)
{
    TypedColor const& background = copy.style()->font->background;
    if (background.isColor())
        graphics.fillBackgroundRect(page, background, copy.windowFrame());
}
