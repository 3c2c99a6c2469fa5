#include "Kernels/Packets/SelectionMoves.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellGroups.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/NoteCommands.h"
#include "Options/CommandNumbers.h"
#include "Platform/MacWindow.h"
#include "Text/Editing/TextMotion.h"
#include "Text/VXRec.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

namespace {

using enum NMenuCommand;

// By units from Character to TextParagraph, and directions. None stands for what no command does.
constexpr NMenuCommand InBoxes[][5] = {
    {MoveNext, MovePrevious, None, None, None},
    {MoveNextWord, MovePreviousWord, MovePreviousWord, MoveNextWord, ExpandSelection},
    {MoveNextExpression, MovePreviousExpression, MovePreviousExpression, MoveExpressionEnd, ExpandSelection},
    {MoveNextGraphicsContents, MovePreviousGraphicsContents, MoveGraphicsContentsBeginning,
     MoveGraphicsContentsEnd, SelectGraphicsContents},
    {MoveNextGraphics, MovePreviousGraphics, MoveGraphicsBeginning, MoveGraphicsEnd, SelectGraphics},
    {MoveNextExpression, MovePreviousExpression, MovePreviousExpression, MoveExpressionEnd, ExpandSelection},
    {MoveNextExpression, MovePreviousExpression, MovePreviousExpression, MoveExpressionEnd, ExpandSelection},
};
constexpr NMenuCommand InText[][5] = {
    {MoveNext, MovePrevious, None, None, None},
    {MoveNextWord, MovePreviousWord, MovePreviousWord, MoveNextWord, None},
    {MoveNextWord, MovePreviousWord, MovePreviousWord, MoveNextWord, None},
    {None, None, None, None, None},
    {None, None, None, None, None},
    {MoveNextLine, MovePreviousLine, MoveLineBeginning, MoveLineEnd, None},
    {MoveParagraphEnd, MoveParagraphBeginning, MoveParagraphBeginning, MoveParagraphEnd, None},
};

// All of the unit that a place in a text lies in.
TextSpan unitAround(VXRec const& text, int place, MoveUnit unit)
{
    const int line = text.lineAt(place);
    switch (unit) {
    case MoveUnit::Word:
    case MoveUnit::Expression:
        return WordAround(text, place);
    case MoveUnit::TextLine:
        return {text.lines()[std::size_t(line)].start, text.lastPlaceInLine(line)};
    case MoveUnit::TextParagraph:
        return ParagraphAround(text, place);
    default:
        return {place, place + 1};
    }
}

void moveInContent(Notebook& notebook, MoveDirection direction, MoveUnit unit, int count)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type != NoteSelection::Content)
        return;
    cellRecord& cell = *selection.theCell;
    VXRec const* const text = CellScope(cell).shown().styledText();
    if (text && (unit == MoveUnit::Graphics || unit == MoveUnit::GraphicsContents))
        return;
    auto const& commands = text ? InText : InBoxes;
    const NMenuCommand command = commands[int(unit) - 1][int(direction) - 1];
    if (command != None) {
        const bool isOnce = direction != MoveDirection::Next && direction != MoveDirection::Previous;
        NoteEditingCommand(notebook, command, isOnce ? 1 : count);
        return;
    }
    const ContentSelection::Range range = selection.content->range();
    TextSpan place = {range.start, range.end};
    if (direction == MoveDirection::Before)
        place.end = place.start;
    else if (direction == MoveDirection::After)
        place.start = place.end;
    else if (text && (unit != MoveUnit::Character || range.isCaret()))
        place = unitAround(*text, range.start, unit);
    else if (!text && unit == MoveUnit::Character)
        place.end = place.start + count;
    NoteSelectContent(notebook, cell, place.start, place.end);
}

bool isForward(MoveDirection direction)
{
    return direction == MoveDirection::Next || direction == MoveDirection::After;
}

// The cell that a move starts from; with a gap the one on its other side may come next.
cellRecord* selectedCell(Notebook& notebook, MoveDirection direction)
{
    cellRecord* const cell = isForward(direction) ? LastSelectedCell(notebook) : FirstSelectedCell(notebook);
    cellRecord* const place = cell ? cell : notebook.selection.theCell;
    return place ? &OutermostCell(*place) : nullptr;
}

// Next and Previous: the neighbour, where a gap stands before one the cell itself.
cellRecord* neighbour(Notebook& notebook, MoveDirection direction)
{
    cellRecord* const cell = selectedCell(notebook, direction);
    if (!cell)
        return direction == MoveDirection::Next ? notebook.cells.first() : notebook.cells.last();
    NoteSelection const& selection = notebook.selection;
    const bool isBefore = selection.isGap() && selection.cellPart == NoteSelection::AboveCell;
    const bool isBehind = selection.isGap() && selection.cellPart == NoteSelection::BelowCell;
    if (direction == MoveDirection::Next)
        return isBefore ? cell : cell->node.next;
    return isBehind ? cell : cell->node.previous;
}

void selectEnd(Notebook& notebook, MoveDirection direction)
{
    if (notebook.cells.isEmpty())
        NoteSelectStart(notebook);
    else if (isForward(direction))
        NoteSelectGap(notebook, *notebook.cells.last(), NoteSelection::BelowCell);
    else
        NoteSelectGap(notebook, *notebook.cells.first(), NoteSelection::AboveCell);
}

void moveByContents(Notebook& notebook, MoveDirection direction)
{
    const bool isStep = direction == MoveDirection::Next || direction == MoveDirection::Previous;
    cellRecord* const cell = isStep ? neighbour(notebook, direction) : selectedCell(notebook, direction);
    if (!cell)
        return selectEnd(notebook, direction);
    const int length = CellScope(*cell).shown().length();
    NoteSelectContent(notebook, *cell, direction == MoveDirection::After ? length : 0,
                      direction == MoveDirection::Before ? 0 : length);
}

void moveByCells(Notebook& notebook, MoveDirection direction, bool isGroup)
{
    const bool isStep = direction == MoveDirection::Next || direction == MoveDirection::Previous;
    cellRecord* const cell = isStep ? neighbour(notebook, direction) : selectedCell(notebook, direction);
    if (!cell)
        return selectEnd(notebook, direction);
    if (direction == MoveDirection::Before || direction == MoveDirection::After) {
        if (!notebook.selection.isGap())
            NoteSelectGap(notebook, *cell,
                          isForward(direction) ? NoteSelection::BelowCell : NoteSelection::AboveCell);
        return;
    }
    if (direction == MoveDirection::All && !isGroup && notebook.selection.type == NoteSelection::Range)
        return;
    NoteSelectBracket(notebook, *cell, isGroup ? 1 : 0);
}

void moveByNotebooks(Notebook& notebook, MoveDirection direction, int count)
{
    if (direction == MoveDirection::All)
        return NoteSelectAllCells(notebook);
    if (direction == MoveDirection::Before || direction == MoveDirection::After)
        return selectEnd(notebook, direction);
    const std::vector<MacWindow*> windows = MatchingWindows(NotebookWindows);
    auto const here = std::ranges::find(windows, notebook.window());
    const std::ptrdiff_t place =
        (here - windows.begin()) + (direction == MoveDirection::Next ? count : -count);
    if (here == windows.end() || place < 0 || place >= std::ssize(windows))
        return;
    MacWindow* const window = windows[std::size_t(place)];
    window->select();
    if (Notebook* const reached = WindowNotebook(window))
        NoteSelectAllCells(*reached);
}

void selectAt(cellRecord& first, cellRecord& last, MoveDirection direction)
{
    Notebook& notebook = first.notebook();
    if (direction == MoveDirection::Before)
        NoteSelectGap(notebook, first, NoteSelection::AboveCell);
    else if (direction == MoveDirection::After)
        NoteSelectGap(notebook, last, NoteSelection::BelowCell);
    else if (&first == &last)
        NoteSelectBracket(notebook, first);
    else
        NoteSelectRange(notebook, first, last);
}

void selectPlace(LivePlace const& place, MoveDirection direction)
{
    if (cellRecord* const cell = place.listedCell())
        selectAt(*cell, *cell, direction);
}

void selectGenerated(LivePlace const& place, MoveDirection direction)
{
    if (!place.listedCell())
        return;
    cellRecord& input = *place.listedCell();
    cellRecord* const end = FirstNonGeneratedCellAfter(input);
    cellRecord* const last = end ? end->node.previous : input.notebook().cells.last();
    if (last == &input)
        NoteSelectGap(input.notebook(), input, NoteSelection::BelowCell);
    else
        selectAt(*input.node.next, *last, direction);
}

void selectVisible(Notebook& notebook, MoveDirection direction)
{
    if (!notebook.display)
        return;
    notebook.display->update();
    cellRecord *first = nullptr, *last = nullptr;
    for (cellRecord& cell : notebook.cells) {
        const NRect visible = notebook.display->visibleRect(cell);
        const bool isSeen = !cell.isHidden && visible.bottom > 0 && visible.top < cell.measures.height;
        if (!isSeen && first)
            break;
        if (isSeen) {
            first = first ? first : &cell;
            last = &cell;
        }
    }
    if (first)
        selectAt(*first, *last, direction);
}

Box* findInputField(Box& box)
{
    if (box.is(BoxTypeNumber::InputFieldBox))
        return &box;
    for (BoxSlot const& child : box.children())
        if (Box* const found = child ? findInputField(*child) : nullptr)
            return found;
    return nullptr;
}

// The first one in the cells that stay on top, such as that of a search.
void selectDockedField(Notebook& notebook)
{
    for (cellRecord& cell : notebook.dockedCells) {
        LayoutCell(cell);
        int place = -1;
        {
            const CellScope scope(cell);
            BoxDataBox* const root = scope.shown().boxTree();
            Box* const field = root ? findInputField(*root) : nullptr;
            if (field)
                place = (field->child(0) ? field->child(0) : field)->ncharOffsetInAncestor();
        }
        if (place >= 0)
            return NoteSelectContent(notebook, cell, place, place);
    }
}

bool selectByPath(Notebook& notebook, ExprObject const& list)
{
    if (!list.isListOf(2) || !list.part(1)->isString() || !list.part(2)->isList())
        return false;
    const std::string_view word = list.text(1);
    std::vector<int> path;
    for (int i = 1; i <= list.part(2)->length(); ++i)
        path.push_back(list.part(2)->partInteger(i));
    return NoteSelectCellsByPath(notebook, path,
                                 word == "AddToSelection"    ? PathSelection::Add
                                 : word == "ExtendSelection" ? PathSelection::Extend
                                                             : PathSelection::Select);
}

}

bool SetSelectionFromSpec(Notebook& notebook, ExprObject const& specification)
{
    if (specification.isList())
        return selectByPath(notebook, specification);
    const std::string_view word = specification.isSymbol() ? specification.text() : "";
    if (word == "All")
        NoteSelectAllCells(notebook);
    if (word == "None")
        NoteDeselect(notebook);
    return !word.empty();
}

void MoveSelection(Notebook& notebook, PacketOrigin const& origin, MoveDirection direction, MoveUnit unit,
                   int count)
{
    if (notebook.cells.isEmpty() && unit != MoveUnit::DockedCell)
        return;
    if (unit <= MoveUnit::TextParagraph)
        return moveInContent(notebook, direction, unit, count);
    switch (unit) {
    case MoveUnit::Notebook:
        return moveByNotebooks(notebook, direction, count);
    case MoveUnit::EvaluationCell:
        return selectPlace(origin.place(), direction);
    case MoveUnit::ButtonCell:
        return selectPlace(origin.task ? origin.task->target : LivePlace(), direction);
    case MoveUnit::GeneratedCell:
        return selectGenerated(origin.place(), direction);
    case MoveUnit::VisibleCell:
        return selectVisible(notebook, direction);
    case MoveUnit::DockedCell:
        return selectDockedField(notebook);
    default:
        break;
    }
    for (count = std::min(count, notebook.cells.size() + 1); count > 0; --count)
        unit == MoveUnit::CellContents ? moveByContents(notebook, direction)
                                       : moveByCells(notebook, direction, unit == MoveUnit::CellGroup);
}
