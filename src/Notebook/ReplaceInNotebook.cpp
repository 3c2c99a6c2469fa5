#include "Notebook/ReplaceInNotebook.h"

#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Foundation/Errors/MessageServices.h"
#include "Notebook/CellGroups.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <map>

namespace {

// Goes from match to match until the search comes round to one that it has passed.
class Matches
{
public:
    Matches(Notebook& notebook, ContentQuery const& query) : notebook(notebook), query(query)
    {
        NoteSelectStart(notebook);
    }

    bool next()
    {
        if (!FindInNotebook(notebook, query))
            return false;
        NoteSelection const& selection = notebook.selection;
        const int start = selection.content->range().start;
        const int cell = notebook.cells.indexOf(OutermostCell(*selection.theCell));
        auto const [place, isNew] = passed.try_emplace(selection.theCell, -1);
        if (cell < lastCell || start <= place->second)
            return false;
        lastCell = cell;
        place->second = start;
        return true;
    }
    // The match is another text now, in which nothing more is to be found.
    void pass(int end) { passed[notebook.selection.theCell] = end - 1; }
    std::size_t cellCount() const { return passed.size(); }

private:
    Notebook& notebook;
    ContentQuery const& query;
    std::map<LiveRef<cellRecord>, int> passed; // the last match in each
    int lastCell = 0;
};

bool equalsQuery(std::u16string_view text, ContentQuery const& query)
{
    const auto isSame = [&](char16_t a, char16_t b) {
        const bool areLetters = a < 0x80 && b < 0x80;
        return a == b || (query.ignoresCase && areLetters && std::tolower(a) == std::tolower(b));
    };
    return std::ranges::equal(text, query.text, isSame);
}

bool hasElement(cellRecord const& cell, ContentQuery const& query, unsigned elements)
{
    const auto equals = [&](std::string_view text) { return equalsQuery(DecodeLinkText(text), query); };
    return ((elements & InStyle) && cell.styleName && equals(cell.styleName)) ||
           ((elements & InLabel) && equalsQuery(cell.label, query)) ||
           ((elements & InTags) && std::ranges::any_of(cell.tags, equals)) ||
           ((elements & InID) && cell.cellID != 0 && equals(std::to_string(cell.cellID)));
}

}

bool ReplaceSelectedText(Notebook& notebook, std::u16string_view replacement)
{
    return EditCell(*notebook.selection.theCell, UndoType::Typing,
                    [&](CellContent& content, ContentSelection& selection) {
                        if (!content.isEditable(selection))
                            return false;
                        if (replacement.empty())
                            return content.doCommand(selection, NMenuCommand::DeletePrevious, 1) == 0;
                        content.typeText(selection, replacement);
                        return true;
                    });
}

bool IsCellFound(cellRecord& cell, ContentQuery const& query, unsigned elements)
{
    return hasElement(cell, query, elements) || (elements & InContents && IsInCell(cell, query));
}

bool FindAllInNotebook(Notebook& notebook, ContentQuery const& query, unsigned elements)
{
    std::vector<LiveRef<cellRecord>> found;
    for (cellRecord& cell : notebook.cells)
        if (IsCellFound(cell, query, elements))
            found.emplace_back(cell);
    if (found.empty()) {
        GetMessageServices().beep();
        return false;
    }
    for (LiveRef<cellRecord> const& cell : found)
        OpenGroupsHidingCell(*cell);
    NoteSelectCells(notebook, found);
    return true;
}

bool ReplaceMatch(Notebook& notebook, ContentQuery const& query, std::u16string_view replacement)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content || selection.content->range().isCaret())
        return false;
    const ContentSelection::Range selected = selection.content->range();
    ContentSelection::Range match;
    {
        const CellScope scope(*selection.theCell);
        const std::unique_ptr<ContentSelection> place = selection.content->clone();
        scope.shown().select(*place, selected.start, selected.start);
        if (scope.shown().findNext(*place, query))
            match = place->range();
    }
    EndUndoRun();
    return match.start == selected.start && match.end == selected.end &&
           ReplaceSelectedText(notebook, replacement);
}

int ReplaceAllInNotebook(Notebook& notebook, ContentQuery query, std::u16string_view replacement)
{
    query.isForward = true;
    EndUndoRun();
    int count = 0;
    const SavedSelection before = NoteSaveSelection(notebook);
    Matches matches(notebook, query);
    while (matches.next()) {
        if (!ReplaceSelectedText(notebook, replacement))
            continue;
        ++count;
        matches.pass(notebook.selection.content->range().end);
    }
    if (matches.cellCount() > 1)
        ClearUndo();
    if (count == 0)
        NoteRestoreSelection(notebook, before);
    EndUndoRun();
    return count;
}
