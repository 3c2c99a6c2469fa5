#include "Notebook/View/PopupWindow.h"

#include "Cells/InlineCell.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/InternedStrings.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"
#include "Platform/DesktopView.h"
#include "Resources/SystemAppearance.h"
#include "Synaptor/Handles.h"
#include "Synaptor/Synaptor.h"

#include <string_view>

namespace {

constexpr FixCoord Padding = 4 * FixCoordsPerPoint, Line = FixCoordsPerPoint;

CellStyle* styleNamed(Notebook& notebook, char const* name)
{
    CellStyle* const style = GetNamedCellStyle({.place = notebook, .name = name, .inherit = true});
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
void settleBackground(Cell& cell)
{
    Font* const font = cell.ownStyle()->font;
    RGBColor background;
    if (!GetFontBackground(font, background))
        cell.setOwnStyle(CellStyleWithFont(cell.ownStyle(),
                                           SetFontBackground(font, TypedColor(GetSystemColor("Tooltip")))));
}

// On a background of its own the text has to be seen, whatever the desktop's brightness.
void settleTextColor(Cell& cell)
{
    Font* const font = cell.ownStyle()->font;
    RGBColor background;
    if (!GetFontBackground(font, background) || FontHasOption(font, CommandOrOption::FontColor))
        return;
    const bool isBright = (background.red + 2 * background.green + background.blue) / 4 > 0x7FFF;
    const ExprRef rule =
        ParseStringToExpr(isBright ? "FontColor -> GrayLevel[0]" : "FontColor -> GrayLevel[1]");
    ExprObject const* const rules = rule.get();
    if (CellStyle* const style = ReadCellStyleFromExprs({&rules, 1}, cell.ownStyle(), {cell.notebook()}))
        cell.setOwnStyle(style);
}

}

class PopupWindow::Content final : public DrawnView
{
public:
    Content(PopupWindow& window, std::shared_ptr<EmbeddedCell> const& cell)
        : DrawnView(&window, window.contentBounds()), cell(cell)
    {}

private:
    bool acceptsFocus() const override { return false; }
    void draw(Graphics& graphics, Rect const& dirty) override
    {
        const RGBColor text = GetSystemColor("TooltipText"), background = GetSystemColor("Tooltip");
        const auto pale = [](std::uint16_t a, std::uint16_t b) { return std::uint16_t((a + 3 * b) / 4); };
        ResetPen(graphics);
        graphics.setForeground(background);
        graphics.paintRect(dirty);
        graphics.setForeground({pale(text.red, background.red), pale(text.green, background.green),
                                pale(text.blue, background.blue)});
        Rect frame = bounds(); // the lines reach beyond it at the right and below
        frame.right -= Line;
        frame.bottom -= Line;
        graphics.frameRect(frame);
        if (cell)
            cell->draw(graphics, {Line + Padding, Line + Padding + cell->extent().ascent}, dirty);
    }

    std::shared_ptr<EmbeddedCell> const& cell;
};

PopupWindow::PopupWindow(Notebook& notebook)
    : DesktopWindow(WindowClass::Help, NoTitleBar | NoActivation,
                    {0, 0, FixCoordsPerPoint, FixCoordsPerPoint}),
      shown(notebook), view(CountedRef<Content>::make(*this, cell))
{}

PopupWindow::~PopupWindow() = default;

void PopupWindow::setCell(std::unique_ptr<EmbeddedCell> next, Cell* around)
{
    cell = std::move(next);
    if (!cell || !shown)
        return;
    EmbeddedCell::Surroundings surroundings;
    surroundings.place.notebook = shown.get();
    surroundings.place.cell = around;
    surroundings.style = styleNamed(*shown, "TooltipLabel");
    surroundings.width = GetMainScreenBounds().width() / 2;
    cell->format(surroundings, true);
}

Point PopupWindow::size() const
{
    constexpr FixCoord around = 2 * (Line + Padding);
    const EmbeddedCell::Extent extent = cell ? cell->extent() : EmbeddedCell::Extent();
    return {CeilToPoint(extent.width + around), CeilToPoint(extent.ascent + extent.descent + around)};
}

void PopupWindow::showAt(Point corner)
{
    const Point wanted = size();
    sizeTo(wanted.x, wanted.y);
    moveTo(corner);
    view->setFrame({0, 0, wanted.x, wanted.y});
    view->invalidate();
    setVisible(true);
}

std::unique_ptr<EmbeddedCell> MakePopupCell(Notebook& notebook, ExprObject const* expression)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    CellOwner cell;
    if (asContent(expression)->putToLink(link.get()))
        cell = ReadCellFromExpression(link.get(), notebook);
    if (!cell)
        return nullptr;
    if (!expression->hasHead("Cell"))
        cell->styleName = InternText("TooltipForm");
    settleBackground(*cell);
    settleTextColor(*cell);
    return MakeEmbeddedCell(std::move(cell));
}
