#include "Notebook/View/ErrorIcons.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxErrors.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/DrawingCalls.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Resources/TextResources.h"

namespace {

constexpr FixCoord Pixel = FixCoordsPerPoint;

BoxDataBox* boxesOf(Cell const& cell)
{
    return cell.isNative && cell.content ? cell.content->boxTree() : nullptr;
}

ErrorList boxErrors(Cell& cell)
{
    const CellScope scope(cell);
    return boxesOf(cell) ? CollectBoxErrors(*boxesOf(cell)) : ErrorList();
}

void report(ErrorList const& errors)
{
    for (ErrorMessage const& error : errors)
        ReportConsoleError(ExprToUnicode(error.expression.get()), error.number);
}

}

bool CellEmphasizesErrors(Cell const& cell)
{
    if (cell.isOn(StyleOption::EmphasizeSyntaxErrors))
        return true;
    BoxDataBox const* const boxes = boxesOf(cell);
    return boxes && boxes->has(BoxMark::HoldsErrors);
}

Rect ErrorIconRect(Cell const& cell)
{
    constexpr FixCoord side = 10 * Pixel, gap = 3 * Pixel;
    const Rect bracket = cell.frame.bracket;
    if (bracket.isEmpty() || CellIsClosed(cell) || !CellEmphasizesErrors(cell))
        return EmptyRect;
    const FixCoord size = ScaledLength(cell.style(), side);
    const FixCoord right = bracket.right - gap, top = bracket.top + gap;
    return {right - size, top, right, top + size};
}

// A red sign with an exclamation mark.
void DrawErrorIcon(Graphics& graphics, Cell const& cell)
{
    constexpr RGBColor red = {0xD8D8, 0x3333, 0x2626}, white = {0xFFFF, 0xFFFF, 0xFFFF};
    const Rect icon = ErrorIconRect(cell);
    if (icon.isEmpty())
        return;
    const FixCoord unit = icon.width() / 10, middle = (icon.left + icon.right) / 2;
    graphics.setForeground(red);
    PaintOval(graphics, icon, 0, 0);
    graphics.setForeground(white);
    graphics.paintRect(
        Rect{middle - unit / 2, icon.top + 2 * unit, middle + unit - unit / 2, icon.top + 6 * unit});
    graphics.paintRect(
        Rect{middle - unit / 2, icon.top + 7 * unit, middle + unit - unit / 2, icon.top + 8 * unit});
    ResetPen(graphics);
}

// What a kernel found wrong it tells again, and the caret goes there: the cell stays selected for it.
static void evaluateAgain(Cell& cell)
{
    Notebook& notebook = cell.notebook();
    SelectBracket(notebook, cell);
    const LiveRef<Cell> shown(cell);
    RunCommand(notebook.window(), {.command = CommandOrOption::EvaluateCells});
    if (shown && shown->isLinked())
        SelectBracket(notebook, *shown);
}

void ReportCellErrors(Cell& cell)
{
    if (cell.isOn(StyleOption::EmphasizeSyntaxErrors)) {
        const LiveRef<Cell> marked(cell); // by a kernel, or by whoever has sent it
        return GetEvaluationServices().whenTrusted(EvaluationContext(cell),
                                                   ParseStringToExpr(WriteCellText(cell)).get(), [marked] {
                                                       if (marked)
                                                           evaluateAgain(*marked);
                                                   });
    }
    const ErrorList errors = boxErrors(cell);
    if (errors.empty())
        return;
    if (!InsertMessageCell(ErrorListToMessageCellExpr(errors), false))
        return report(errors);
    // Since the last time it may stand behind this window.
    NoLoopScope::afterwards([] {
        const String title(GetTextResourceString(TextResource::messagesWindowTitle));
        if (DesktopWindow* const messages = FindMatchingWindowByTitle(NotebookWindows, title.view()))
            messages->bringForward();
    });
}

void ReportBoxErrors(Notebook& notebook)
{
    for (Cell& cell : notebook.cells)
        report(boxErrors(cell));
}
