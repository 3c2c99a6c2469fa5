// Inputs as people type them, evaluated by a real kernel, and the notebook that they leave. A fixture
// NAME.inputs holds sessions, divided by empty lines: "=" and what it is about, ":" and the cells that are
// there already, then a line for each input. "^" in front evaluates what is selected in the last cell, in
// place.
#include "Cells/CellOperations.h"
#include "Foundation/InternedStrings.h"
#include "Notebook/EditingCommands.h"
#include "Support/Evaluating.h"
#include "Support/Fixtures.h"

#include <sstream>

namespace {

std::string textOf(Cell& cell)
{
    std::string text = ToUTF8(TextOfCell(cell));
    for (std::size_t end = 0; (end = text.find('\n', end)) != text.npos;)
        text.replace(end, 1, "\n" + std::string(28, ' ')), end += 29;
    return text;
}

// The insertion point, depth in groups, style, label and text of each cell.
std::string describe(Notebook& notebook)
{
    std::ostringstream dump;
    NotebookSelection const& selection = notebook.selection;
    for (Cell& cell : notebook.cells) {
        const bool isPlace = selection.anchorCell == &cell && selection.type == NotebookSelection::AtCell;
        if (isPlace && selection.cellPart == NotebookSelection::AboveCell)
            dump << "  ----\n";
        const std::string start =
            std::string(2 + 2 * std::size_t(CellGroupDepth(cell)), cell.isHidden ? '.' : ' ') +
            (cell.styleName ? cell.styleName : "(none)");
        dump << std::left << std::setw(18) << start << std::setw(10) << ToUTF8(cell.label) << textOf(cell)
             << '\n';
        if (isPlace && selection.cellPart == NotebookSelection::BelowCell)
            dump << "  ----\n";
    }
    return dump.str();
}

bool isIdle(Notebook& notebook)
{
    Kernel* const kernel = KernelForPlace({notebook, nullptr}, Launch::Never);
    return kernel && !kernel->currentTask();
}

void evaluate(Notebook& notebook, std::string const& input)
{
    EvaluationRequest request;
    int start = 0, end = 0;
    if (input == "*") {
        request.wholeNotebook = true;
    } else if (std::sscanf(input.c_str(), "^%d-%d", &start, &end) == 2) {
        SelectContent(notebook, *notebook.cells.last(), start, end);
        request.inPlace = true;
    } else {
        SelectGapBefore(notebook, nullptr);
        TypeTextAtSelection(notebook, FromUTF8(input));
    }
    EvaluateSelectedCells(notebook, request);
    EXPECT_TRUE(test::serveUntil([&] { return isIdle(notebook); })) << input;
}

}

class EvaluationFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(EvaluationFixture, LeavesNotebooksAsBefore)
{
    std::string dump;
    LiveOwner<Notebook> notebook;
    const auto beginCase = [&] {
        if (Kernel* const used = FindKernel(InternText("Local"), Launch::Never))
            QuitKernel(*used, true); // inputs count from 1
        notebook = test::makeNotebook("");
    };
    beginCase();
    std::istringstream lines(test::readFile(GetParam()));
    for (std::string line; std::getline(lines, line);) {
        if (line.empty()) {
            dump += describe(*notebook) + '\n';
            beginCase();
        } else if (line.starts_with('=')) {
            dump += line + '\n';
        } else if (line.starts_with(':')) {
            notebook = test::makeNotebook(line.substr(1));
        } else {
            evaluate(*notebook, line);
        }
    }
    test::expectDump(GetParam(), dump + describe(*notebook));
}

INSTANTIATE_TEST_SUITE_P(Kernels, EvaluationFixture, testing::ValuesIn(test::fixtures("Kernels", ".inputs")),
                         test::fixtureName);
