#include "Notebook/ReplaceInNotebook.h"

#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InsertionSettings.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/EditingActions.h"
#include "Editing/Selecting/FindReplace.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/WrittenStructures.h"
#include "Foundation/Errors/MessageServices.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CommandProgress.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CommandNumbers.h"
#include "Synaptor/LinkText.h"
#include "Text/Editing/TextSearch.h"
#include "Text/StyledText.h"

#include <algorithm>

namespace {

bool equalsQuery(std::u16string_view text, ContentQuery const& query)
{
    const auto isSame = [&](char16_t a, char16_t b) {
        const bool areLetters = a < 0x80 && b < 0x80;
        return a == b || (query.ignoresCase && areLetters && std::tolower(a) == std::tolower(b));
    };
    return std::ranges::equal(text, query.text, isSame);
}

bool hasElement(Cell const& cell, ContentQuery const& query, KeywordSet<FindElement> elements)
{
    const auto equals = [&](std::string_view text) { return equalsQuery(DecodeLinkText(text), query); };
    return (elements.has(FindElement::CellStyle) && cell.styleName && equals(cell.styleName)) ||
           (elements.has(FindElement::CellLabel) && equalsQuery(cell.label, query)) ||
           (elements.has(FindElement::CellTags) && std::ranges::any_of(cell.tags, equals)) ||
           (elements.has(FindElement::CellID) && cell.cellID != 0 && equals(std::to_string(cell.cellID)));
}

TextQuery textQuery(Cell const& cell, ContentQuery const& query)
{
    return {.pattern = query.text,
            .ignoresCase = query.ignoresCase,
            .addedBrackets = IsForFormulas(cell),
            .isOtherLanguage = IsOtherLanguage(cell.style())};
}

// Empty for one that has no more than the characters of its text, as code does.
std::u16string_view formulaWithStructures(ContentQuery const& query)
{
    const auto withoutBlanks = [](std::u16string text) {
        std::erase(text, u' ');
        return text;
    };
    return withoutBlanks(query.formula) == withoutBlanks(query.text) ? std::u16string_view() : query.formula;
}

// Who looks for structures reads them in a line of text, and writes what takes their place in the same way.
BoxSlot replacementBoxes(std::u16string_view replacement, std::u16string_view formula, CellStyle* style)
{
    return formula.empty() ? TypedBoxes(replacement, style)
                           : TypedBoxes(WithRawStructures(replacement, formula), style);
}

bool replaceSelection(CellContent& content, ContentSelection& selection, std::u16string_view replacement,
                      std::u16string_view formula)
{
    if (!content.isEditable(selection))
        return false;
    if (auto* const selected = dynamic_cast<BoxSelection*>(&selection))
        return ReplaceSelected(selected->boxes, replacementBoxes(replacement, formula, nullptr));
    if (replacement.empty())
        return content.doCommand(selection, CommandOrOption::DeletePrevious, 1) == 0;
    content.typeText(selection, replacement);
    return true;
}

}

bool ReplaceSelectedText(Notebook& notebook, std::u16string_view replacement, std::u16string_view formula)
{
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    return EditCell(*notebook.selection.anchorCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& selection) {
                        return replaceSelection(content, selection, replacement, formula);
                    });
}

bool IsCellFound(Cell& cell, ContentQuery const& query, KeywordSet<FindElement> elements)
{
    return hasElement(cell, query, elements) ||
           (elements.has(FindElement::CellContents) && IsInCell(cell, query));
}

bool FindAllInNotebook(Notebook& notebook, ContentQuery const& query, KeywordSet<FindElement> elements)
{
    std::vector<LiveRef<Cell>> found;
    for (Cell& cell : notebook.cells)
        if (IsCellFound(cell, query, elements))
            found.emplace_back(cell);
    if (found.empty()) {
        GetMessageServices().beep();
        return false;
    }
    for (LiveRef<Cell> const& cell : found)
        OpenGroupsHidingCell(*cell);
    SelectCells(notebook, found);
    return true;
}

bool ReplaceMatch(Notebook& notebook, ContentQuery const& query, std::u16string_view replacement)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content || selection.content->range().isCaret())
        return false;
    const ContentSelection::Range selected = selection.content->range();
    ContentSelection::Range match;
    std::u16string fitting(replacement);
    {
        const CellScope scope(*selection.anchorCell);
        if (StyledText const* const text = scope.shown().styledText())
            fitting = TextReplacement(text->text(), textQuery(*selection.anchorCell, query), replacement)
                          .at({selected.start, selected.end});
        const std::unique_ptr<ContentSelection> place = selection.content->clone();
        scope.shown().select(*place, selected.start, selected.start);
        if (scope.shown().findNext(*place, query))
            match = place->range();
    }
    return match.start == selected.start && match.end == selected.end &&
           ReplaceSelectedText(notebook, fitting, formulaWithStructures(query));
}

namespace {

int replaceAllIn(Cell const& cell, CellContent& content, ContentSelection& selection,
                 ContentQuery const& query, std::u16string_view replacement)
{
    content.select(selection, 0, 0);
    if (!content.isEditable(selection))
        return 0;
    if (auto* const selected = dynamic_cast<BoxSelection*>(&selection)) {
        FindRequest find(nullptr, replacementBoxes(replacement, formulaWithStructures(query),
                                                   selected->boxes.resolvedStyle));
        find.text = query.formula.empty() ? query.text : query.formula;
        find.ignoresSpacing = true;
        find.ignoresCase = query.ignoresCase;
        return ReplaceMatches(selected->boxes, find, true);
    }
    StyledText* const text = content.styledText();
    const TextReplaced replaced =
        text ? ReplaceText(*text, textQuery(cell, query), replacement) : TextReplaced();
    content.select(selection, replaced.last.end, replaced.last.end);
    return replaced.count;
}

int replaceAllIn(Cell& cell, ContentQuery const& query, std::u16string_view replacement)
{
    if (!IsInCell(cell, query))
        return 0;
    SelectContent(cell.notebook(), cell, 0, 0); // which Undo brings back
    int count = 0;
    EditCell(cell, UndoType::Single, [&](CellContent& content, ContentSelection& selection) {
        count = replaceAllIn(cell, content, selection, query, replacement);
        return count > 0;
    });
    const std::vector<Cell*> insideCells = CellScope(cell).shown().inlineCells();
    for (Cell* const inside : insideCells) {
        inside->parentCell = &cell;
        count += replaceAllIn(*inside, query, replacement);
    }
    return count;
}

}

int ReplaceAllInNotebook(Notebook& notebook, ContentQuery query, std::u16string_view replacement)
{
    if (query.text.empty())
        return 0;
    query.isForward = true;
    const UndoScope whole(notebook.changes());
    RememberedSelection before = RememberSelection(notebook);
    int count = 0;
    CommandProgress progress(std::size_t(notebook.cells.size()));
    for (Cell* cell = notebook.cells.first(); cell && progress.goesOn(); cell = cell->node().next)
        count += replaceAllIn(*cell, query, replacement);
    if (count > 0)
        before.range.end = before.range.start; // something else may stand there
    RestoreSelection(notebook, before);
    return count;
}
