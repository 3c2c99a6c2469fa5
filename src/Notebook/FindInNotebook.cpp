#include "Notebook/FindInNotebook.h"

#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Errors/MessageServices.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/UserInterrupt.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <string_view>

namespace {

// Of letters and digits.
bool contains(std::string_view text, std::string_view word, bool ignoresCase)
{
    constexpr char smallLetter = 'a' - 'A';
    if (!ignoresCase)
        return text.find(word) != text.npos;
    const auto isSame = [](char a, char b) { return (a | smallLetter) == (b | smallLetter); };
    return !std::ranges::search(text, word, isSame).empty();
}

// Lines of files are broken by a backslash at their end.
std::string withoutLineBreaks(std::string_view text)
{
    std::string joined;
    for (std::size_t end; (end = text.find("\\\n")) != text.npos; text.remove_prefix(end + 2))
        joined += text.substr(0, end);
    return joined += text;
}

// The letters and digits of the query that stand side by side in a file: whole words in plain text, single
// characters in boxes and where styles divide the text.
std::vector<std::string> partsToFind(ContentQuery const& query, bool areWhole)
{
    std::vector<std::string> parts;
    bool isInWord = false;
    for (const char16_t character : query.text) {
        const bool isPart = character < 0x80 && std::isalnum(character);
        if (isPart && isInWord && areWhole)
            parts.back() += char(character);
        else if (isPart)
            parts.emplace_back(1, char(character));
        isInWord = isPart;
    }
    return parts;
}

// Most cells that nobody has read yet can be passed over by their text in the file. Pictures hold no words.
bool mayMatch(Cell const& cell, ContentQuery const& query)
{
    if (IsGraphicsType(cell.type) && cell.isNative)
        return false;
    if (cell.content || cell.textForm)
        return true;
    const std::string text = withoutLineBreaks(cell.unreadText());
    const bool areWhole = cell.type == CellType::Text && text.find("Box[") == text.npos;
    return std::ranges::all_of(partsToFind(query, areWhole), [&](std::string const& part) {
        return contains(text, part, query.ignoresCase);
    });
}

// Text is found by its characters alone.
bool isFoundAsItShows(Cell& cell)
{
    CellContent& content = CellScope(cell).shown();
    return !content.styledText() || !content.inlineCells().empty();
}

// The first match in the content, or the last one; null when there is none.
std::unique_ptr<ContentSelection> matchIn(Cell& cell, ContentQuery const& query)
{
    if (isFoundAsItShows(cell))
        LayoutCell(cell);
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    std::unique_ptr<ContentSelection> selection = content.makeSelection();
    if (!selection)
        return nullptr;
    const int start = query.isForward ? 0 : content.length();
    content.select(*selection, start, start);
    return content.findNext(*selection, query) ? std::move(selection) : nullptr;
}

// What was opened for the last match is closed again: solutions that nobody is to see would be printed.
void showMatch(Cell& cell)
{
    static Everlasting<std::vector<OpenedCell>> opened;
    CloseAgain(*opened);
    *opened = ShowContentOfCell(cell);
}

bool findInContent(Notebook& notebook, Cell& cell, ContentQuery const& query)
{
    std::unique_ptr<ContentSelection> selection = matchIn(cell, query);
    if (!selection)
        return false;
    showMatch(cell);
    SelectContent(notebook, cell, std::move(selection));
    return true;
}

// In those that stand in the content, or only in those beyond one of them.
bool findInInlineCells(Notebook& notebook, Cell& cell, ContentQuery const& query,
                       Cell const* beyond = nullptr)
{
    std::vector<Cell*> cells = CellScope(cell).shown().inlineCells();
    if (!query.isForward)
        std::ranges::reverse(cells);
    if (auto const last = std::ranges::find(cells, beyond); last != cells.end())
        cells.erase(cells.begin(), std::next(last));
    return std::ranges::any_of(cells, [&](Cell* inside) {
        inside->parentCell = &cell; // copies may not have been laid out since
        return findInContent(notebook, *inside, query) || findInInlineCells(notebook, *inside, query);
    });
}

bool findInCell(Notebook& notebook, Cell& cell, ContentQuery const& query)
{
    return mayMatch(cell, query) &&
           (findInContent(notebook, cell, query) || findInInlineCells(notebook, cell, query));
}

bool findInsideOfSelected(Notebook& notebook, ContentQuery const& query)
{
    if (!notebook.selection.content)
        return false;
    Cell* cell = notebook.selection.anchorCell;
    if (findInInlineCells(notebook, *cell, query))
        return true;
    for (; cell->isInline() && cell->parentCell; cell = cell->parentCell)
        if (findInInlineCells(notebook, *cell->parentCell, query, cell))
            return true;
    return false;
}

bool findInSelection(Notebook& notebook, ContentQuery const& query)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content)
        return false;
    Cell& cell = *selection.anchorCell;
    std::unique_ptr<ContentSelection> place = selection.content->clone();
    {
        const CellScope scope(cell);
        if (!scope.shown().findNext(*place, query))
            return false;
    }
    SelectContent(notebook, cell, std::move(place));
    return true;
}

// The cell that the search goes on with; behind the last comes the first.
Cell* firstToSearch(Notebook const& notebook, bool isForward)
{
    NotebookSelection const& selection = notebook.selection;
    Cell* cell = selection.anchorCell ? &OutermostCell(*selection.anchorCell) : nullptr;
    const bool isStart =
        cell && selection.isGap() && (selection.cellPart == NotebookSelection::AboveCell) == isForward;
    if (cell && !isStart)
        cell = isForward ? cell->node().next : cell->node().previous;
    return cell ? cell : isForward ? notebook.cells.first() : notebook.cells.last();
}

bool findInDirection(Notebook& notebook, bool isForward)
{
    ContentQuery query = CurrentQuery();
    query.isForward = isForward;
    return FindInNotebook(notebook, query);
}

}

FindTexts& CurrentFind()
{
    static Everlasting<FindTexts> only;
    return *only;
}

// What was selected, as long as its text is looked for.
static ContentQuery& selectedQuery()
{
    static Everlasting<ContentQuery> selected;
    return *selected;
}

ContentQuery CurrentQuery()
{
    ContentQuery query{CurrentFind().text,
                       GetCellStyleBool(GetGlobalCellStyle(), StyleOption::FindSettingsIgnoreCase)};
    if (query.text == selectedQuery().text)
        query.formula = selectedQuery().formula;
    return query;
}

bool LookForSelection(Notebook& notebook)
{
    std::u16string text = SelectedPlainText(notebook);
    if (text.empty())
        return false;
    NotebookSelection const& selection = notebook.selection;
    const CellScope scope(*selection.anchorCell);
    selectedQuery() = {text};
    if (scope.shown().boxTree())
        selectedQuery().formula = scope.shown().asText(TextUse::Spelling, selection.content.get());
    CurrentFind().text = std::move(text);
    return true;
}

bool IsInCell(Cell& cell, ContentQuery const& query)
{
    if (!mayMatch(cell, query))
        return false;
    if (matchIn(cell, query))
        return true;
    const std::vector<Cell*> inside = CellScope(cell).shown().inlineCells();
    return std::ranges::any_of(inside, [&](Cell* part) { return IsInCell(*part, query); });
}

bool FindInNotebook(Notebook& notebook, ContentQuery const& query)
{
    constexpr int cellsBetweenLooks = 50;
    if (query.text.empty())
        return false;
    if (findInSelection(notebook, query) || findInsideOfSelected(notebook, query))
        return true;
    Cell* cell = firstToSearch(notebook, query.isForward);
    for (int left = notebook.cells.size(); cell && left > 0; --left) {
        if (findInCell(notebook, *cell, query))
            return true;
        if (left % cellsBetweenLooks == 0 && IsUserInterrupting())
            return false;
        cell = query.isForward ? cell->node().next : cell->node().previous;
        if (!cell)
            cell = query.isForward ? notebook.cells.first() : notebook.cells.last();
    }
    GetMessageServices().beep();
    return false;
}

bool FindNextInNotebook(Notebook& notebook)
{
    return findInDirection(notebook, true);
}

bool FindPreviousInNotebook(Notebook& notebook)
{
    return findInDirection(notebook, false);
}

template <bool (*find)(Notebook&)>
static bool findOrTell(Notebook& notebook)
{
    if (find(notebook))
        return true;
    ReportError(TextResource::textNotFound);
    return false;
}

// Looks for the next place where the same stands.
static bool findSelection(Notebook& notebook)
{
    return LookForSelection(notebook) && findOrTell<FindNextInNotebook>(notebook);
}

void InitFindCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::FindNext, OnNotebook<findOrTell<FindNextInNotebook>>},
        {CommandOrOption::FindPrevious, OnNotebook<findOrTell<FindPreviousInNotebook>>},
        {CommandOrOption::FindSelection, OnNotebook<findSelection>},
    };
    AddCommandHandlers(Handlers);
}
