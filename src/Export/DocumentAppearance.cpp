#include "Export/DocumentAppearance.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/Graphics.h"
#include "Expressions/MakeExpr.h"
#include "Notebook/CopyNotebook.h"
#include "Notebook/View/CellDrawing.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <cmath>

using enum StyleOption;

void LookAsOnPaper(Notebook& copy)
{
    CellStyle* style = SetCellStyleBool(copy.ownStyle(), ShowPageBreaks, true);
    style = SetCellStylePoint(style, WindowSize, {AutomaticLength, AutomaticLength});
    copy.setOwnStyle(CellStyleWithFont(style, SetFontMagnification(style->font, 1)));
}

bool LookAsOnLightDesktop(Notebook& copy)
{
    const bool isDark = HasDarkLook(copy);
    if (isDark)
        copy.setOwnStyle(
            SetCellStyleExpr(copy.ownStyle(), ScreenStyleEnvironment, MakeStringExpr("Working").get(), true));
    return isDark;
}

namespace {

double sizeOfText(Notebook& notebook)
{
    CellStyle const* const text =
        GetNamedCellStyle({.place = notebook, .name = "Text", .withFurtherNames = true, .inherit = true});
    return GetFontMagnificationRatio((text ? text : notebook.style())->font);
}

// Also where the sheet says another one.
void setSize(Notebook& notebook, double size)
{
    CellStyle* const own = notebook.ownStyle();
    notebook.setOwnStyle(MarkCellStyleOption(CellStyleWithFont(own, SetFontMagnification(own->font, size)),
                                             CommandOrOption::Magnification, true));
}

}

DocumentCopy::DocumentCopy(Notebook& original, DocumentLook look) : copy(CopyNotebook(original))
{
    if (!copy)
        return;
    if (look == DocumentLook::Paper) {
        LookAsOnPaper(*copy);
        display.emplace(*copy, PrintablePaperWidth(copy->style()));
        return;
    }
    // Each look of a notebook with cells groups them anew.
    const LiveOwner<Notebook> shown = LiveOwner<Notebook>::make(), printed = LiveOwner<Notebook>::make();
    BecomeCopyOf(*copy, *shown);
    const double inWindow = sizeOfText(*shown);
    wasDark = LookAsOnLightDesktop(*shown);
    setSize(*shown, 1);
    double width = original.cellAreaWidth();
    if (look == DocumentLook::Document) {
        BecomeCopyOf(*copy, *printed);
        LookAsOnPaper(*printed);
        setSize(*shown, sizeOfText(*printed) / sizeOfText(*shown));
        width *= sizeOfText(*shown) / inWindow;
    }
    copy->setOwnStyle(shown->ownStyle());
    display.emplace(*copy, BoundedFixCoord(std::int64_t(std::lround(width))));
}

void FillPage(Graphics& graphics, Notebook& copy, Rect const& page)
{
    TypedColor const& background = copy.style()->font->background;
    if (background.isColor())
        graphics.fillBackgroundRect(page, background, copy.windowFrame());
}
