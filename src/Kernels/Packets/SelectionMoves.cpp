#include "Kernels/Packets/SelectionMoves.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellGroups.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Text/Editing/TextMotion.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

namespace {

using enum CommandOrOption;

// By units from Character to TextParagraph, and directions. None stands for what no command does.
constexpr CommandOrOption InBoxes[][5] = {
    {MoveNext, MovePrevious, None, None, None},
    {MoveNextWord, MovePreviousWord, MovePreviousWord, MoveNextWord, ExpandSelection},
    {MoveNextExpression, MovePreviousExpression, MovePreviousExpression, MoveExpressionEnd, ExpandSelection},
    {MoveNextGraphicsContents, MovePreviousGraphicsContents, MoveGraphicsContentsBeginning,
     MoveGraphicsContentsEnd, SelectGraphicsContents},
    {MoveNextGraphics, MovePreviousGraphics, MoveGraphicsBeginning, MoveGraphicsEnd, SelectGraphics},
    {MoveNextExpression, MovePreviousExpression, MovePreviousExpression, MoveExpressionEnd, ExpandSelection},
    {MoveNextExpression, MovePreviousExpression, MovePreviousExpression, MoveExpressionEnd, ExpandSelection},
};
constexpr CommandOrOption InText[][5] = {
    {MoveNext, MovePrevious, None, None, None},
    {MoveNextWord, MovePreviousWord, MovePreviousWord, MoveNextWord, None},
    {MoveNextWord, MovePreviousWord, MovePreviousWord, MoveNextWord, None},
    {None, None, None, None, None},
    {None, None, None, None, None},
    {MoveNextLine, MovePreviousLine, MoveLineBeginning, MoveLineEnd, None},
    {MoveParagraphEnd, MoveParagraphBeginning, MoveParagraphBeginning, MoveParagraphEnd, None},
};

// All of the unit that a place in a text lies in.
TextSpan unitAround(StyledText const& text, int place, MoveUnit unit)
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
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content)
        return;
    Cell& cell = *selection.anchorCell;
    StyledText const* const text = CellScope(cell).shown().styledText();
    if (text && (unit == MoveUnit::Graphics || unit == MoveUnit::GraphicsContents))
        return;
    auto const& commands = text ? InText : InBoxes;
    const CommandOrOption command = commands[int(unit) - 1][int(direction) - 1];
    if (command != None) {
        const bool isOnce = direction != MoveDirection::Next && direction != MoveDirection::Previous;
        DoEditingCommand(notebook, command, isOnce ? 1 : count);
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
    SelectContent(notebook, cell, place.start, place.end);
}

bool isForward(MoveDirection direction)
{
    return direction == MoveDirection::Next || direction == MoveDirection::After;
}

// The cell that a move starts from; with a gap the one on its other side may come next.
Cell* selectedCell(Notebook& notebook, MoveDirection direction)
{
    Cell* const cell = isForward(direction) ? LastSelectedCell(notebook) : FirstSelectedCell(notebook);
    Cell* const place = cell ? cell : notebook.selection.anchorCell;
    return place ? &OutermostCell(*place) : nullptr;
}

// Next and Previous: the neighbour, where a gap stands before one the cell itself.
Cell* neighbour(Notebook& notebook, MoveDirection direction)
{
    Cell* const cell = selectedCell(notebook, direction);
    if (!cell)
        return direction == MoveDirection::Next ? notebook.cells.first() : notebook.cells.last();
    NotebookSelection const& selection = notebook.selection;
    const bool isBefore = selection.isGap() && selection.cellPart == NotebookSelection::AboveCell;
    const bool isBehind = selection.isGap() && selection.cellPart == NotebookSelection::BelowCell;
    if (direction == MoveDirection::Next)
        return isBefore ? cell : cell->node().next;
    return isBehind ? cell : cell->node().previous;
}

void selectEnd(Notebook& notebook, MoveDirection direction)
{
    if (notebook.cells.isEmpty())
        SelectNotebookStart(notebook);
    else if (isForward(direction))
        SelectGap(notebook, *notebook.cells.last(), NotebookSelection::BelowCell);
    else
        SelectGap(notebook, *notebook.cells.first(), NotebookSelection::AboveCell);
}

void moveByContents(Notebook& notebook, MoveDirection direction)
{
    const bool isStep = direction == MoveDirection::Next || direction == MoveDirection::Previous;
    Cell* const cell = isStep ? neighbour(notebook, direction) : selectedCell(notebook, direction);
    if (!cell)
        return selectEnd(notebook, direction);
    const int length = CellScope(*cell).shown().length();
    SelectContent(notebook, *cell, direction == MoveDirection::After ? length : 0,
                  direction == MoveDirection::Before ? 0 : length);
}

void selectAt(Cell& first, Cell& last, MoveDirection direction)
{
    Notebook& notebook = first.notebook();
    if (direction == MoveDirection::Before)
        SelectGap(notebook, first, NotebookSelection::AboveCell);
    else if (direction == MoveDirection::After)
        SelectGap(notebook, last, NotebookSelection::BelowCell);
    else if (&first == &last)
        SelectBracket(notebook, first);
    else
        SelectCellRange(notebook, first, last);
}

// The groups of the first and the last selected cell, with all between them.
void selectGroups(Notebook& notebook, Cell& first, Cell& last)
{
    const auto isBefore = [&](Cell const& one, Cell const& other) {
        return notebook.cells.indexOf(one) < notebook.cells.indexOf(other);
    };
    SelectBracket(notebook, last, 1);
    Cell &start = *FirstSelectedCell(notebook), &end = *LastSelectedCell(notebook);
    SelectBracket(notebook, first, 1);
    Cell &ownStart = *FirstSelectedCell(notebook), &ownEnd = *LastSelectedCell(notebook);
    selectAt(isBefore(start, ownStart) ? start : ownStart, isBefore(end, ownEnd) ? ownEnd : end,
             MoveDirection::All);
}

void moveByCells(Notebook& notebook, MoveDirection direction, bool isGroup)
{
    const bool isStep = direction == MoveDirection::Next || direction == MoveDirection::Previous;
    Cell* const cell = isStep ? neighbour(notebook, direction) : selectedCell(notebook, direction);
    if (!cell)
        return selectEnd(notebook, direction);
    if (direction == MoveDirection::Before || direction == MoveDirection::After) {
        if (!notebook.selection.isGap())
            SelectGap(notebook, *cell,
                      isForward(direction) ? NotebookSelection::BelowCell : NotebookSelection::AboveCell);
        return;
    }
    if (direction == MoveDirection::All && notebook.selection.type == NotebookSelection::Range) {
        if (isGroup)
            selectGroups(notebook, *cell, *LastSelectedCell(notebook));
        return;
    }
    SelectBracket(notebook, *cell, isGroup ? 1 : 0);
}

void moveByNotebooks(Notebook& notebook, MoveDirection direction, int count)
{
    if (direction == MoveDirection::All)
        return SelectAllCells(notebook);
    if (direction == MoveDirection::Before || direction == MoveDirection::After)
        return selectEnd(notebook, direction);
    const std::vector<DesktopWindow*> windows = MatchingWindows(NotebookWindows);
    auto const here = std::ranges::find(windows, notebook.window());
    const std::ptrdiff_t place =
        (here - windows.begin()) + (direction == MoveDirection::Next ? count : -count);
    if (here == windows.end() || place < 0 || place >= std::ssize(windows))
        return;
    DesktopWindow* const window = windows[std::size_t(place)];
    window->select();
    if (Notebook* const reached = WindowNotebook(window))
        SelectAllCells(*reached);
}

void selectPlace(LivePlace const& place, MoveDirection direction)
{
    if (Cell* const cell = place.listedCell())
        selectAt(*cell, *cell, direction);
}

void selectGenerated(LivePlace const& place, MoveDirection direction)
{
    if (!place.listedCell())
        return;
    Cell& input = *place.listedCell();
    Cell* const end = FirstNonGeneratedCellAfter(input);
    Cell* const last = end ? end->node().previous : input.notebook().cells.last();
    if (last == &input)
        SelectGap(input.notebook(), input, NotebookSelection::BelowCell);
    else
        selectAt(*input.node().next, *last, direction);
}

void selectVisible(Notebook& notebook, MoveDirection direction)
{
    if (!notebook.display)
        return;
    notebook.display->update();
    Cell *first = nullptr, *last = nullptr;
    for (Cell& cell : notebook.cells) {
        const Rect visible = notebook.display->visibleRect(cell);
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
    for (Cell& cell : notebook.dockedCells) {
        LayoutCell(cell);
        int place = -1;
        {
            const CellScope scope(cell);
            BoxDataBox* const root = scope.shown().boxTree();
            Box* const field = root ? findInputField(*root) : nullptr;
            if (field)
                place = (field->child(0) ? field->child(0) : field)->characterOffsetInAncestor();
        }
        if (place >= 0)
            return SelectContent(notebook, cell, place, place);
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
    return SelectCellsByPath(notebook, path,
                             word == "AddToSelection"    ? PathSelection::Add
                             : word == "ExtendSelection" ? PathSelection::Extend
                                                         : PathSelection::Select);
}

}

bool SetSelectionFrom(Notebook& notebook, ExprObject const& specification)
{
    if (specification.isList())
        return selectByPath(notebook, specification);
    const std::string_view word = specification.isSymbol() ? specification.text() : "";
    if (word == "All")
        SelectAllCells(notebook);
    if (word == "None")
        DeselectAll(notebook);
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
        return selectPlace(origin.task ? origin.task->button() : LivePlace(), direction);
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
        if (unit == MoveUnit::CellContents)
            moveByContents(notebook, direction);
        else
            moveByCells(notebook, direction, unit == MoveUnit::CellGroup);
}
