#include "Export/Looks.h"

#include "Cells/Layout/CellLengths.h"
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
