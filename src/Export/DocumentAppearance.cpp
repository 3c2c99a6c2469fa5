#include "Export/DocumentAppearance.h"

#include "Cells/Layout/CellLengths.h"
#include "Drawing/Graphics.h"
#include "Expressions/MakeExpr.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellDrawing.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"

using enum StyleOption;

void LookAsOnPaper(Notebook& copy)
{
    CellStyle* style = SetCellStyleBool(copy.ownStyle(), ShowPageBreaks, true);
    style = SetCellStylePoint(style, WindowSize, {AutomaticLength, AutomaticLength});
    copy.setOwnStyle(CellStyleWithFont(style, SetFontMagnification(style->font, 1)));
}

bool LookAsInDocuments(Notebook& copy)
{
    const bool isDark = HasDarkLook(copy);
    if (isDark)
        copy.setOwnStyle(
            SetCellStyleExpr(copy.ownStyle(), ScreenStyleEnvironment, MakeStringExpr("Working").get(), true));
    return isDark;
}

void FillPage(Graphics& graphics, Notebook& copy, Rect const& page)
{
    TypedColor const& background = copy.style()->font->background;
    if (background.isColor())
        graphics.fillBackgroundRect(page, background, copy.windowFrame());
}
