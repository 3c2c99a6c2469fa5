#include "Notebook/View/ErrorIcons.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxErrors.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/GFX.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/NString.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Platform/Commands.h"
#include "Platform/MacWindow.h"
#include "Resources/TextResources.h"

namespace {

constexpr FixCoord Pixel = FixCoordsPerPoint;

BoxDataBox* boxesOf(cellRecord const& cell)
{
    return cell.isNative && cell.content ? cell.content->boxTree() : nullptr;
}

ErrorList boxErrors(cellRecord& cell)
{
    const CellScope scope(cell);
    return boxesOf(cell) ? BoxCollectAllErrors(*boxesOf(cell)) : ErrorList();
}

void report(ErrorList const& errors)
{
    for (ErrorMessage const& error : errors)
        ReportConsoleError(ExprToNoteString(error.expression.get()), error.number);
}

}

bool CellEmphasizesErrors(cellRecord const& cell)
{
    if (cell.isOn(CellStyleCommand::EmphasizeSyntaxErrors))
        return true;
    BoxDataBox const* const boxes = boxesOf(cell);
    return boxes && boxes->has(BoxMark::HoldsErrors);
}

NRect NoteErrorIconRect(cellRecord const& cell)
{
    constexpr FixCoord side = 10 * Pixel, gap = 3 * Pixel;
    const NRect bracket = cell.frame.bracket;
    if (bracket.isEmpty() || CellIsClosed(cell) || !CellEmphasizesErrors(cell))
        return EmptyRect;
    const FixCoord size = ScaledLength(cell.style(), side);
    const FixCoord right = bracket.right - gap, top = bracket.top + gap;
    return {right - size, top, right, top + size};
}

// A red sign with an exclamation mark.
void NoteDrawErrorIcon(NGraphics& graphics, cellRecord const& cell)
{
    constexpr RGBColor red = {0xD8D8, 0x3333, 0x2626}, white = {0xFFFF, 0xFFFF, 0xFFFF};
    const NRect icon = NoteErrorIconRect(cell);
    if (icon.isEmpty())
        return;
    const FixCoord unit = icon.width() / 10, middle = (icon.left + icon.right) / 2;
    graphics.setForeground(red);
    GFXPaintOval(graphics, icon, 0, 0);
    graphics.setForeground(white);
    graphics.paintRect(
        NRect{middle - unit / 2, icon.top + 2 * unit, middle + unit - unit / 2, icon.top + 6 * unit});
    graphics.paintRect(
        NRect{middle - unit / 2, icon.top + 7 * unit, middle + unit - unit / 2, icon.top + 8 * unit});
    GFXPenNormal(graphics);
}

// What a kernel found wrong it tells again, and the caret goes there: the cell stays selected for it.
static void evaluateAgain(cellRecord& cell)
{
    Notebook& notebook = cell.notebook();
    NoteSelectBracket(notebook, cell);
    const LiveRef<cellRecord> shown(cell);
    DoMenuCommand(notebook.window(), {.command = NMenuCommand::EvaluateCells});
    if (shown && shown->isLinked())
        NoteSelectBracket(notebook, *shown);
}

void ReportCellErrors(cellRecord& cell)
{
    if (cell.isOn(CellStyleCommand::EmphasizeSyntaxErrors)) {
        const LiveRef<cellRecord> marked(cell); // by a kernel, or by whoever has sent it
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
        const NString title(GetTextResourceString(TextResource::messagesWindowTitle));
        if (MacWindow* const messages = FindMatchingWindowByTitle(NotebookWindows, title.view()))
            messages->bringForward();
    });
}

void ReportBoxErrors(Notebook& notebook)
{
    for (cellRecord& cell : notebook.cells)
        report(boxErrors(cell));
}
