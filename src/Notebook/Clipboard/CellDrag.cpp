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

const PieceUse DroppedPiece{.placement = PostSelectionType::All, .keepsValue = KeepsValue::Formulas};

void selectPlace(Notebook& notebook, DropPlace const& place)
{
    if (!place.cell)
        NoteSelectStart(notebook);
    else if (place.position >= 0)
        NoteSelectContent(notebook, *place.cell, place.position, place.position);
    else
        NoteSelectGap(notebook, *place.cell, place.part);
}

// Also a gap at either side of the only selected cell, where nothing would move, and a formula that goes
// along.
bool isOntoItself(Notebook const& notebook, DropPlace const& place)
{
    NoteSelection const& selection = notebook.selection;
    if (!place.cell)
        return false;
    if (selection.type != NoteSelection::Content)
        return std::ranges::count(SelectedCells(notebook), &OutermostCell(*place.cell)) > 0;
    const ContentSelection::Range selected = selection.content->range();
    ContentSelection::Range target = {place.position, place.position};
    cellRecord* cell = place.cell.get();
    for (; cell != selection.theCell && cell->isInline(); cell = cell->parentCell)
        target = CellScope(*cell->parentCell).shown().rangeOfInlineCell(*cell);
    return cell == selection.theCell && target.start >= selected.start && target.end <= selected.end;
}

bool moveWithinCell(Notebook& notebook, int target)
{
    return EditCell(*notebook.selection.theCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& selection) {
                        const int length = content.length(), end = selection.range().end;
                        if (content.doCommand(selection, NMenuCommand::DeletePrevious, 1) != 0)
                            return false;
                        const int place = target < end ? target : target - (length - content.length());
                        content.select(selection, place, place);
                        return content.insertContents(selection, currentDrag().content->cells(),
                                                      DroppedPiece);
                    });
}

// The copy comes before the original goes, so whatever is refused loses nothing.
bool moveIntoOther(Notebook& notebook, DropPlace const& place)
{
    const UndoScope whole(notebook.changes());
    const SavedSelection source = NoteSaveSelection(notebook);
    selectPlace(notebook, place);
    if (!PasteFromClipboard(notebook, *currentDrag().content, DroppedPiece)) {
        NoteRestoreSelection(notebook, source);
        return false;
    }
    const SavedSelection moved = NoteSaveSelection(notebook);
    NoteRestoreSelection(notebook, source);
    ClearSelection(notebook);
    NoteRestoreSelection(notebook, moved);
    return true;
}

bool moveCells(Notebook& notebook, DropPlace const& place)
{
    const std::vector<cellRecord*> originals = SelectedCells(notebook);
    selectPlace(notebook, place);
    return ReplaceCells(notebook, originals, *currentDrag().content, PlaceForNewCell(notebook), DroppedPiece);
}

// Some cells say themselves what happens when a part of them is dragged.
bool callDropFunction(Notebook& notebook, DropPlace const& place)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content || place.position < 0)
        return false;
    cellRecord& cell = *selection.theCell;
    ExprObject const* const function = GetCellStyleExpr(cell.style(), CellStyleCommand::DragAndDropFunction);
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
        {.evaluator = GetCellStyleExpr(cell.style(), CellStyleCommand::DragAndDropEvaluator)->text()});
    return true;
}

bool moveSelection(Notebook& notebook, DropPlace const& place)
{
    NoteSelection const& selection = notebook.selection;
    const bool isInside = selection.type == NoteSelection::Content;
    if (NoteSelectionIsProtected(notebook, isInside ? SelectionChange::Edit : SelectionChange::Delete))
        return false;
    if (callDropFunction(notebook, place))
        return true;
    if (isInside && place.position >= 0 && selection.theCell == place.cell.get())
        return moveWithinCell(notebook, place.position);
    return isInside || place.position >= 0 ? moveIntoOther(notebook, place) : moveCells(notebook, place);
}

}

bool IsOnDraggableSelection(Notebook& notebook, cellRecord& cell, NPoint point)
{
    if (!GetCellStyleBool(GetGlobalCellStyle(), CellStyleCommand::DragAndDrop))
        return false;
    if (const int level = NoteBracketLevelAt(cell, point.x); level >= 0)
        return cell.selectionLevel >= level;
    NoteSelection const& selection = notebook.selection;
    if (selection.type != NoteSelection::Content || selection.theCell != &cell ||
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

MacDrag SelectionDrag::offered() const
{
    const std::shared_ptr<Clipboard const> content = currentDrag().content;
    MacDragItem item;
    for (const Flavor flavor : content ? FlavorsOf(*content) : std::vector<Flavor>())
        item.addFlavor(flavor);
    if (item.flavors.empty())
        return {};
    return {{std::move(item)}, [content](Flavor flavor) { return RenderFlavor(*content, flavor); }};
}

void SelectionDrag::run(MacView* view)
{
    TrackDrag(view, offered());
}

// A formula in the text of an input takes what is dropped on it, unless it is itself dragged. In prose the
// words go beside it.
static cellRecord& cellToDropInto(cellRecord& cell, NPoint point)
{
    cellRecord& inside = InnermostCellAt(cell, point);
    const bool takesPart = inside.type == CellType::Typeset && cell.isOn(CellStyleCommand::Evaluatable) &&
                           !IsOnDraggableSelection(cell.notebook(), cell, point);
    return takesPart ? inside : cell;
}

DropPlace FindDropPlace(cellRecord* cell, NPoint point)
{
    if (!cell)
        return {};
    DropPlace place;
    place.cell = *cell;
    const NRect content = cell->frame.content;
    const bool isInside =
        point.y >= content.top && point.y < content.bottom && NoteBracketLevelAt(*cell, point.x) < 0;
    place.isOnContent = isInside;
    if (isInside) {
        LayoutCell(*cell);
        cellRecord& target = cellToDropInto(*cell, point);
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
    const NRect bounds = CellBounds(*cell);
    const bool isAbove = point.y < (bounds.top + bounds.bottom) / 2;
    place.part = isAbove ? NoteSelection::AboveCell : NoteSelection::BelowCell;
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
    const SavedSelection before = NoteSaveSelection(notebook);
    selectPlace(notebook, place);
    Clipboard outside;
    if (!isOwn)
        TakeOutsideContent(offered, outside, {.notebook = notebook, .namesFiles = isCopying});
    Clipboard const& dropped = isOwn ? *drag.content : outside;
    const bool isTaken =
        target && ((place.cell && place.isOnContent && PasteSoundsOnto(*place.cell, dropped)) ||
                   PasteFromClipboard(*target, dropped, DroppedPiece));
    if (!isTaken && target)
        NoteRestoreSelection(*target, before);
    return isTaken ? DropAction::Copy : DropAction::None;
}
