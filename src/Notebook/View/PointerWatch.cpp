#include "Notebook/View/PointerWatch.h"

#include "Cells/Typeset/ControlClicks.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellCursors.h"
#include "Platform/DesktopTheme.h"
#include "Platform/Exchange/WebBrowser.h"

PointerWatch::PointerWatch(Notebook& notebook, StatusListener showStatus)
    : showStatus(std::move(showStatus)), tooltip(notebook)
{
    if (GetMainLoop())
        timer = GetMainLoop()->makeTimer([this] { showTooltip(); });
}

void PointerWatch::moveTo(Cell* cell, Point inCell, Point onDesktop)
{
    PointedContent pointed;
    pointed.cursor = MouseCursor::BetweenCells;
    if (cell)
        pointed = PointAtCell(*cell, inCell);
    PointAtControl(cell, inCell);
    SetMouseCursor(pointed.cursor);
    showStatusText(std::move(pointed.status));
    if (address)
        pointed.tooltip = address;
    place = onDesktop;
    around = cell;
    if (pointed.tooltipFollows) {
        content = pointed.tooltip;
        tooltip.show(content.get(), cell);
        tooltip.place(TooltipPlacement::Right, place);
    } else if (!followWithTooltip()) {
        watchTooltip(pointed.tooltip, pointed.tooltipDelay);
    }
}

// What a kernel has to say of the mouse goes along with it.
bool PointerWatch::followWithTooltip()
{
    const ExprRef told = GetCoordinateTooltip();
    const TooltipPlacement side = GetCoordinateTooltipPlacement();
    if (!told || side == TooltipPlacement::None)
        return false;
    if (std::exchange(content, told).get() != told.get())
        tooltip.show(told.get(), around.get());
    tooltip.place(side, place);
    return true;
}

void PointerWatch::end()
{
    PointAtControl(nullptr, {});
    showStatusText({});
    watchTooltip(nullptr, 0);
}

// Where a link leads can be seen in every window.
void PointerWatch::showStatusText(std::u16string text)
{
    if (std::exchange(status, std::move(text)) == status)
        return;
    const bool isSeen = showStatus(status);
    address = !isSeen && IsWebAddress(ToUTF8(status)) ? MakeStringExprFromUnicode(status) : ExprRef();
}

// One that shows already stays until the mouse comes to something else.
void PointerWatch::watchTooltip(ExprRef const& next, double delay)
{
    const bool isSame = content.get() == next.get();
    content = next;
    if (!isSame)
        tooltip.show(nullptr);
    if (!timer || (isSame && tooltip.isShown()))
        return;
    if (next)
        timer->start(delay < 0 ? GetTooltipDelay() : delay, false);
    else
        timer->stop();
}

void PointerWatch::showTooltip()
{
    if (!content || !around)
        return;
    tooltip.show(content.get(), around.get());
    tooltip.place(TooltipPlacement::Below, place);
}
