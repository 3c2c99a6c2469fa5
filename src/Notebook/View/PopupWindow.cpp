#include "Notebook/View/PopupWindow.h"

#include "Cells/InlineCell.h"
#include "Drawing/GFX.h"
#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/InternedStrings.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/NoteFont.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"
#include "Platform/MacView.h"
#include "Resources/SystemAppearance.h"
#include "Synaptor/Handles.h"
#include "Synaptor/Synaptor.h"

#include <string_view>

namespace {

constexpr FixCoord Padding = 4 * FixCoordsPerPoint, Line = FixCoordsPerPoint;

sCellStyle* styleNamed(Notebook& notebook, char const* name)
{
    sCellStyle* const style = GetNamedCellStyle({.place = notebook, .name = name, .inherit = true});
    return style ? style : notebook.style();
}

// A string that boxes show stands between quotes of its own.
ExprRef textWithoutQuotes(ExprObject const& expression)
{
    const std::string_view text = expression.text();
    const bool isQuoted = text.size() >= 2 && text.front() == '"' && text.back() == '"';
    return isQuoted ? MakeStringExpr(std::string(text.substr(1, text.size() - 2))) : ExprRef(&expression);
}

ExprRef asContent(ExprObject const* expression)
{
    if (expression->hasHead("Cell"))
        return ExprRef(expression);
    if (expression->isString())
        return textWithoutQuotes(*expression);
    return MakeFunctionExpr("BoxData", ExprRef(expression));
}

// Formulas paint their background, which would be that of the notebook.
void settleBackground(cellRecord& cell)
{
    sNoteFont* const font = cell.ownStyle()->font;
    RGBColor background;
    if (!GetNoteFontBackground(font, background))
        cell.setOwnStyle(CellStyleWithNoteFont(
            cell.ownStyle(), SetNoteFontBackground(font, TypedColor(FEGetSystemColor("Tooltip")))));
}

// On a background of its own the text has to be seen, whatever the desktop's brightness.
void settleTextColor(cellRecord& cell)
{
    sNoteFont* const font = cell.ownStyle()->font;
    RGBColor background;
    if (!GetNoteFontBackground(font, background) || NoteFontHasOption(font, NMenuCommand::FontColor))
        return;
    const bool isBright = (background.red + 2 * background.green + background.blue) / 4 > 0x7FFF;
    const ExprRef rule =
        ParseStringToExpr(isBright ? "FontColor -> GrayLevel[0]" : "FontColor -> GrayLevel[1]");
    ExprObject const* const rules = rule.get();
    if (sCellStyle* const style = ReadCellStyleFromExprs({&rules, 1}, cell.ownStyle(), {cell.notebook()}))
        cell.setOwnStyle(style);
}

}

class PopupWindow::Content final : public MacCustomView
{
public:
    Content(PopupWindow& window, std::shared_ptr<EmbeddedCell> const& cell)
        : MacCustomView(&window, window.contentBounds()), cell(cell)
    {}

private:
    bool acceptsFocus() const override { return false; }
    void draw(NGraphics& graphics, NRect const& dirty) override
    {
        const RGBColor text = FEGetSystemColor("TooltipText"), background = FEGetSystemColor("Tooltip");
        const auto pale = [](std::uint16_t a, std::uint16_t b) { return std::uint16_t((a + 3 * b) / 4); };
        GFXPenNormal(graphics);
        graphics.setForeground(background);
        graphics.paintRect(dirty);
        graphics.setForeground({pale(text.red, background.red), pale(text.green, background.green),
                                pale(text.blue, background.blue)});
        graphics.frameRect(bounds());
        if (cell)
            cell->draw(graphics, {Line + Padding, Line + Padding + cell->extent().ascent}, dirty);
    }

    std::shared_ptr<EmbeddedCell> const& cell;
};

PopupWindow::PopupWindow(Notebook& notebook)
    : MacWindow(WindowClass::Help, NoTitleBar | NoActivation, {0, 0, FixCoordsPerPoint, FixCoordsPerPoint}),
      shown(notebook), view(FERef<Content>::make(*this, cell))
{}

PopupWindow::~PopupWindow() = default;

void PopupWindow::setCell(std::unique_ptr<EmbeddedCell> next, cellRecord* around)
{
    cell = std::move(next);
    if (!cell || !shown)
        return;
    EmbeddedCell::Surroundings surroundings;
    surroundings.place.notebook = shown.get();
    surroundings.place.cell = around;
    surroundings.style = styleNamed(*shown, "TooltipLabel");
    surroundings.width = GetMainScreenBounds(true).width() / 2;
    cell->format(surroundings, true);
}

NPoint PopupWindow::size() const
{
    constexpr FixCoord around = 2 * (Line + Padding);
    const EmbeddedCell::Extent extent = cell ? cell->extent() : EmbeddedCell::Extent();
    return {CeilToPoint(extent.width + around), CeilToPoint(extent.ascent + extent.descent + around)};
}

void PopupWindow::showAt(NPoint corner)
{
    const NPoint wanted = size();
    sizeTo(wanted.x, wanted.y);
    moveTo(corner);
    view->setFrame({0, 0, wanted.x, wanted.y});
    view->invalidate();
    setVisible(true);
}

std::unique_ptr<EmbeddedCell> MakePopupCell(Notebook& notebook, ExprObject const* expression)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    CellHandle cell;
    if (asContent(expression)->putToLink(link.get()))
        cell = ReadCellFromExpression(link.get(), notebook);
    if (!cell)
        return nullptr;
    if (!expression->hasHead("Cell"))
        cell->styleName = InternCString("TooltipForm");
    settleBackground(*cell);
    settleTextColor(*cell);
    return MakeEmbeddedCell(std::move(cell));
}
