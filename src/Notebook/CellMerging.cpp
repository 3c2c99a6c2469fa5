// Cells become one by way of their text: contents of one kind stand in its list with line breaks between
// them, others as inline cells of a text.
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Files/NotebookScanner.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/CellTags.h"
#include "Notebook/CommandProgress.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"

#include <algorithm>

namespace {

std::string_view part(std::string_view text, ScannedRange range)
{
    return text.substr(range.start, range.length);
}

bool isCall(std::string_view text, std::string_view head)
{
    return text.starts_with(head) && text.substr(head.size()).starts_with("[");
}

std::string_view withoutBlanksAround(std::string_view text)
{
    constexpr std::string_view blanks = " \n\t";
    const std::size_t start = text.find_first_not_of(blanks);
    return start == text.npos ? "" : text.substr(start, text.find_last_not_of(blanks) + 1 - start);
}

// The elements of a content without what is around them. An empty one is an empty string among others.
std::string elementsOf(std::string_view content, std::string_view head)
{
    if (isCall(content, head)) {
        const ScannedCall call = ScanCall(content, 0);
        if (call.arguments.empty())
            return "\"\"";
        content = part(content, call.arguments.front());
    }
    content = withoutBlanksAround(content);
    if (content.starts_with('{') && content.ends_with('}'))
        content = withoutBlanksAround(content.substr(1, content.size() - 2));
    return content.empty() ? "\"\"" : std::string(content);
}

// What the content is among others: itself, or an inline cell in a text.
std::string mergedPart(std::string_view content, bool isText)
{
    if (!isText)
        return elementsOf(content, "BoxData");
    return isCall(content, "TextData") || content.starts_with('"') ? elementsOf(content, "TextData")
                                                                   : "Cell[" + std::string(content) + "]";
}

// Null also when the user stops it.
CellOwner merge(std::vector<Cell*> const& cells, Notebook& notebook, CommandProgress& progress)
{
    const bool isText =
        !std::ranges::all_of(cells, [](Cell* cell) { return cell->type == CellType::Typeset; });
    std::string content, rest;
    for (Cell* const cell : cells) {
        const std::string text = WriteCellText(*cell);
        const ScannedCall call = ScanCall(text, 0);
        if (call.arguments.empty() || !progress.goesOn())
            return nullptr;
        if (cell == cells.front())
            rest = text.substr(call.arguments.front().start + call.arguments.front().length);
        else
            content += ",\"\\n\",";
        content += mergedPart(part(text, call.arguments.front()), isText);
    }

    CellOwner merged = DuplicateCell(*cells.front(), notebook);
    merged->content.reset();
    merged->textForm.reset();
    merged->isNative = true;
    merged->type = isText ? CellType::Text : CellType::Typeset;
    SetStoredText(*merged,
                  std::string("Cell[") + (isText ? "TextData" : "BoxData") + "[{" + content + "}]" + rest);
    return merged;
}

}

bool MergeSelectedCells(Notebook& notebook)
{
    const std::vector<Cell*> cells = SelectedCells(notebook);
    if (cells.size() < 2 || IsSelectionDiscontiguous(notebook)) {
        ReportError(TextResource::cellCannotDoThat);
        return false;
    }
    if (IsSelectionProtected(notebook, SelectionChange::Delete))
        return false;
    CommandProgress progress(cells.size());
    CellOwner merged = merge(cells, notebook, progress);
    if (!merged)
        return false;
    const bool isHuge = cells.size() >= 3000;
    if (isHuge)
        progress.showAhead();
    const LiveRef<Cell> result = *merged;
    {
        DeselectAll(notebook);
        CellListEdit edit(notebook);
        std::vector<std::string> tags;
        for (std::size_t i = 1; i < cells.size(); ++i) {
            tags.insert(tags.end(), cells[i]->tags.begin(), cells[i]->tags.end());
            edit.remove(*cells[i]);
        }
        Cell& whole = edit.replace(*cells.front(), std::move(merged));
        // Links lead to any of them.
        std::vector<std::string> before = whole.tags;
        if (AddCellTags(whole, tags))
            edit.tagsChanged(whole, std::move(before));
    }
    SelectGap(notebook, *result, NotebookSelection::OnCell);
    if (isHuge)
        ValidateCell(result); // as long as that shows
    return true;
}
