#include "Export/Looks.h"

#include "Cells/Layout/CellLengths.h"
#include "Expressions/MakeExpr.h"
#include "Notebook/Notebook.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>

using enum CellStyleCommand;

void LookAsOnPaper(Notebook& copy)
{
    const double magnification = GetCellStyleDouble(copy.style(), PrintingOptionsMagnification);
    sCellStyle* style = SetCellStyleBool(copy.ownStyle(), ShowPageBreaks, true);
    style = SetCellStylePoint(style, WindowSize, {AutomaticLength, AutomaticLength});
    copy.setOwnStyle(CellStyleWithNoteFont(
        style, SetNoteFontMagnification(style->font, magnification > 0 ? magnification : 1)));
}

bool LookAsInDocuments(Notebook& copy)
{
    char const* const environment = copy.styleEnvironment();
    const bool isDark = environment && environment == std::string_view("Dark");
    if (isDark)
        copy.setOwnStyle(
            SetCellStyleExpr(copy.ownStyle(), ScreenStyleEnvironment, MakeStringExpr("Working").get(), true));
    return isDark;
}
