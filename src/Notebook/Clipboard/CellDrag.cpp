#include "Notebook/Clipboard/CellDrag.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Export/OfferedFlavors.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/OutsideContent.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellBrackets.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

// What the program itself drags now.
struct CurrentDrag
{
    std::shared_ptr<Clipboard const> content; // null without any
    LiveRef<Notebook> source;
};

CurrentDrag& currentDrag()
{
    static Everlasting<CurrentDrag> only;
    return *only;
}

// What was moved stays selected. Behind what comes from elsewhere people type on.
const InsertionSettings MovedPiece{.placement = SelectionAfterInsert::All,
                                   .addedBrackets = AddedBrackets::Formulas},
    CopiedPiece{.addedBrackets = AddedBrackets::Formulas};

void selectPlace(Notebook& notebook, DropPlace const& place)
{
    if (!place.cell)
        SelectNotebookStart(notebook);
    else if (place.position >= 0)
        SelectContent(notebook, *place.cell, place.position, place.position);
    else
        SelectGap(notebook, *place.cell, place.part);
}

// Also a gap at either side of the only selected cell, where nothing would move, and a formula that goes
// along.
bool isOntoItself(Notebook const& notebook, DropPlace const& place)
{
    NotebookSelection const& selection = notebook.selection;
    if (!place.cell)
        return false;
    if (selection.type != NotebookSelection::Content)
        return std::ranges::count(SelectedCells(notebook), &OutermostCell(*place.cell)) > 0;
    const ContentSelection::Range selected = selection.content->range();
    ContentSelection::Range target = {place.position, place.position};
    Cell* cell = place.cell.get();
    for (; cell != selection.anchorCell && cell->isInline(); cell = cell->parentCell)
        target = CellScope(*cell->parentCell).shown().rangeOfInlineCell(*cell);
    return cell == selection.anchorCell && target.start >= selected.start && target.end <= selected.end;
}

bool moveWithinCell(Notebook& notebook, int target)
{
    return EditCell(*notebook.selection.anchorCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& selection) {
                        const int length = content.length(), end = selection.range().end;
                        if (content.doCommand(selection, CommandOrOption::DeletePrevious, 1) != 0)
                            return false;
                        const int place = target < end ? target : target - (length - content.length());
                        content.select(selection, place, place);
                        return content.insertContents(selection, currentDrag().content->cells(), MovedPiece);
                    });
}

// The copy comes before the original goes, so whatever is refused loses nothing.
bool moveIntoOther(Notebook& notebook, DropPlace const& place)
{
    const UndoScope whole(notebook.changes());
    const RememberedSelection source = RememberSelection(notebook);
    selectPlace(notebook, place);
    if (!PasteFromClipboard(notebook, *currentDrag().content, MovedPiece)) {
        RestoreSelection(notebook, source);
        return false;
    }
    const RememberedSelection moved = RememberSelection(notebook);
    RestoreSelection(notebook, source);
    ClearSelection(notebook);
    RestoreSelection(notebook, moved);
    return true;
}

bool moveCells(Notebook& notebook, DropPlace const& place)
{
    const std::vector<Cell*> originals = SelectedCells(notebook);
    selectPlace(notebook, place);
    return ReplaceCells(notebook, originals, *currentDrag().content, PlaceForNewCell(notebook), MovedPiece);
}

// Some cells say themselves what happens when a part of them is dragged.
bool callDropFunction(Notebook& notebook, DropPlace const& place)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content || place.position < 0)
        return false;
    Cell& cell = *selection.anchorCell;
    ExprObject const* const function = GetCellStyleExpr(cell.style(), StyleOption::DragAndDropFunction);
    if (function == BuiltinSymbol(Symbol::None))
        return false;
    const ContentSelection::Range source = selection.content->range();
    const ExprRef ranges = MakeListExpr(MakeListExpr({source.start, source.end}),
                                        MakeListExpr({place.position, place.position}));
    if (!GetEvaluationServices().isTrusted(notebook))
        return false;
    const EvaluationContext context({&notebook, &cell});
    GetEvaluationServices().runAction(
        context, MakeFunctionExpr(function, ParseStringToExpr(WriteCellText(cell)), ranges).get(),
        CodeAuthor::Document,
        {.evaluator = GetCellStyleExpr(cell.style(), StyleOption::DragAndDropEvaluator)->text()});
    return true;
}

bool moveSelection(Notebook& notebook, DropPlace const& place)
{
    NotebookSelection const& selection = notebook.selection;
    const bool isInside = selection.type == NotebookSelection::Content;
    if (IsSelectionProtected(notebook, isInside ? SelectionChange::Edit : SelectionChange::Delete))
        return false;
    if (callDropFunction(notebook, place))
        return true;
    if (isInside && place.position >= 0 && selection.anchorCell == place.cell.get())
        return moveWithinCell(notebook, place.position);
    return isInside || place.position >= 0 ? moveIntoOther(notebook, place) : moveCells(notebook, place);
}

}

bool IsOnDraggableSelection(Notebook& notebook, Cell& cell, Point point)
{
    if (!GetCellStyleBool(GetGlobalCellStyle(), StyleOption::DragAndDrop))
        return false;
    if (const int level = BracketLevelAt(cell, point.x); level >= 0)
        return cell.selectionLevel >= level;
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content || selection.anchorCell != &cell ||
        selection.content->range().isCaret())
        return false;
    const CellScope scope(cell);
    return scope.shown().isInSelection(*selection.content, point);
}

SelectionDrag::SelectionDrag(Notebook& notebook)
{
    const auto content = std::make_shared<Clipboard>();
    if (CopySelection(notebook, *content))
        currentDrag() = {content, notebook};
}

SelectionDrag::~SelectionDrag()
{
    currentDrag() = {};
}

ExchangedData SelectionDrag::offered() const
{
    const std::shared_ptr<Clipboard const> content = currentDrag().content;
    ExchangedItem item;
    for (const ExchangeFormat flavor : content ? ExchangeFormatsOf(*content) : std::vector<ExchangeFormat>())
        item.addFormat(flavor);
    if (item.flavors.empty())
        return {};
    return {{std::move(item)},
            [content](ExchangeFormat flavor) { return RenderInExchangeFormat(*content, flavor); }};
}

void SelectionDrag::run(DesktopView* view)
{
    TrackDrag(view, offered());
}

// A formula in the text of an input takes what is dropped on it, unless it is itself dragged. In prose the
// words go beside it.
static Cell& cellToDropInto(Cell& cell, Point point)
{
    Cell& inside = InnermostCellAt(cell, point);
    const bool takesPart = inside.type == CellType::Typeset && cell.isOn(StyleOption::Evaluatable) &&
                           !IsOnDraggableSelection(cell.notebook(), cell, point);
    return takesPart ? inside : cell;
}

DropPlace FindDropPlace(Cell* cell, Point point)
{
    if (!cell)
        return {};
    DropPlace place;
    place.cell = *cell;
    const Rect content = cell->frame.content;
    const bool isInside =
        point.y >= content.top && point.y < content.bottom && BracketLevelAt(*cell, point.x) < 0;
    place.isOnContent = isInside;
    if (isInside) {
        LayoutCell(*cell);
        Cell& target = cellToDropInto(*cell, point);
        const CellScope scope(target);
        if (const std::unique_ptr<ContentSelection> caret = scope.shown().makeSelection()) {
            scope.shown().press(*caret, PointFromOutermostCell(target, point), 1, false);
            // On a cell inside of the content there is no place in the content: the gap beside all of it
            // takes what is dropped.
            if (caret->range().start >= 0) {
                place.cell = target;
                place.position = caret->range().start;
                place.mark = RectInOutermostCell(target, scope.shown().selectionRect(*caret));
                return place;
            }
        }
    }
    const Rect bounds = CellBounds(*cell);
    const bool isAbove = point.y < (bounds.top + bounds.bottom) / 2;
    place.part = isAbove ? NotebookSelection::AboveCell : NotebookSelection::BelowCell;
    const FixCoord edge = isAbove ? bounds.top : bounds.bottom - FixCoordsPerPoint;
    place.mark = {bounds.left, edge, bounds.right, edge + FixCoordsPerPoint};
    return place;
}

DropAction ActionOfDrop(Notebook const& notebook, bool isCopying)
{
    CurrentDrag const& drag = currentDrag();
    const bool isWithin = drag.content && drag.source.get() == &notebook;
    return isWithin && !isCopying ? DropAction::Move : DropAction::Copy;
}

DropAction DropInNotebook(Notebook& notebook, DropPlace const& place, OfferedData const& offered,
                          bool isCopying)
{
    CurrentDrag const& drag = currentDrag();
    const bool isOwn = drag.content != nullptr;
    if (isOwn && drag.source.get() == &notebook && isOntoItself(notebook, place))
        return DropAction::None;
    if (ActionOfDrop(notebook, isCopying) == DropAction::Move)
        return moveSelection(notebook, place) ? DropAction::Move : DropAction::None;
    const LiveRef<Notebook> target = notebook;
    const RememberedSelection before = RememberSelection(notebook);
    selectPlace(notebook, place);
    Clipboard outside;
    if (!isOwn)
        TakeOutsideContent(offered, outside, {.notebook = notebook, .namesFiles = isCopying});
    Clipboard const& dropped = isOwn ? *drag.content : outside;
    const bool isTaken =
        target && ((place.cell && place.isOnContent && PasteSoundsOnto(*place.cell, dropped)) ||
                   PasteFromClipboard(*target, dropped, CopiedPiece));
    if (!isTaken && target)
        RestoreSelection(*target, before);
    return isTaken ? DropAction::Copy : DropAction::None;
}
