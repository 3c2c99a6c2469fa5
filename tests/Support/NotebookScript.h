// Scripts of keys, commands and clicks on a notebook, for the fixtures of every room of the document. A
// fixture NAME.steps holds cases, divided by empty lines:
//
//     = A new cell between two
//     : Cell["One", "Section"], Cell[BoxData["x"], "Input"]
//     Down "a+b" Return
//     !SelectAll
//
// Behind ":" stands the list of cells, with the selection before the first. Each further line is carried out
// and then shown with the cells and the selection that it leaves. docs/steps.md tells what a step is.
#pragma once

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellGroups.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Inspection/NotebookSteps.h"
#include "Notebook/Notebook.h"
#include "Options/CommandTable.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/KeyEventTranslation.h"
#include "Support/Documents.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>

namespace test {

inline LiveOwner<Notebook> makeNotebook(std::string_view cells)
{
    loadDocuments();
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make("Notebook[{" + std::string(cells) + "}]"),
                     ContentOrigin::ofUser());
    SelectNotebookStart(*notebook);
    return notebook;
}

// A line for each cell: its depth in groups, its style, its text, and in front of it what is selected. Where
// the notebook is kept meanwhile, what was written for that has its own lines, and is written anew.
inline std::string cellsText(Notebook& notebook, bool isKept = false)
{
    std::string dump;
    WritingOptions options;
    options.lineWidth = -1;
    options.writesFileOutlineCache = false; // pictures of graphics
    for (Cell& cell : notebook.cells) {
        NotebookSelection const& selection = notebook.selection;
        const bool isPlace = selection.anchorCell == &cell;
        const bool isInside = !isPlace && selection.content && &OutermostCell(*selection.anchorCell) == &cell;
        if (isPlace && selection.type == NotebookSelection::AtCell &&
            selection.cellPart == NotebookSelection::AboveCell)
            dump += "    ----\n";
        dump += cell.isHidden ? " ." : "  ";
        dump += cell.selectionLevel >= 0 ? "# " : "  ";
        dump += std::string(2 * std::size_t(CellGroupDepth(cell) - CellIsGroupHead(cell)), ' ');
        options.copiesStored =
            !isKept || (cell.stored && cell.stored.length < cell.stored.source->text().size());
        dump += WriteCellText(cell, options);
        if ((isPlace || isInside) && selection.content) {
            const ContentSelection::Range range = selection.content->range();
            dump += isInside ? "   <inside " : "   <";
            dump += std::to_string(range.start) + "," + std::to_string(range.end) + ">";
        }
        dump += '\n';
        if (isPlace && selection.type == NotebookSelection::AtCell &&
            selection.cellPart == NotebookSelection::BelowCell)
            dump += "    ----\n";
    }
    return dump;
}

inline constexpr auto& runNotebookSteps = RunNotebookSteps;

// Each line of the fixture with what came of it.
inline std::string runNotebookScripts(std::string_view text)
{
    std::string dump;
    LiveOwner<Notebook> notebook = makeNotebook("");
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        dump += std::string(line) + '\n';
        if (line.empty() || line.front() == '=')
            continue;
        std::string faults;
        if (line.front() == ':')
            notebook = makeNotebook(line.substr(1));
        else
            faults = runNotebookSteps(*notebook, line);
        dump += cellsText(*notebook) + faults;
    }
    return dump;
}

}
