// Random keys, clicks and commands on random notebooks. Whatever they do, the cells, their groups and totals
// stay consistent, and the notebook is the same after it was written and read.
#include "Cells/CellOperations.h"
#include "Cells/Layout/CellLayout.h"
#include "Editing/Undo.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/RandomNotebook.h"
#include "Options/CommandNumbers.h"
#include "Support/Difference.h"

#include <gtest/gtest.h>

namespace {

void expectConsistentTotals(Notebook const& notebook)
{
    CellList const& cells = notebook.cells;
    CellNode::Totals sum;
    Cell const* previous = nullptr;
    for (Cell& cell : cells) {
        ASSERT_EQ(cells.indexOf(cell), sum.cells);
        ASSERT_EQ(cells.at(sum.cells), &cell);
        ASSERT_EQ(cells.topOf(cell), sum.height);
        ASSERT_EQ(cell.node().previous, previous);
        ASSERT_EQ(&cell.notebook(), &notebook);
        ++sum.cells;
        sum.shown += !cell.isHidden;
        sum.height += cell.isHidden ? 0 : cell.measures.height;
        sum.selected += cell.selectionLevel >= 0;
        previous = &cell;
    }
    const CellNode::Totals totals = cells.totals();
    ASSERT_EQ(cells.last(), previous);
    ASSERT_EQ(totals.cells, sum.cells);
    ASSERT_EQ(totals.shown, sum.shown);
    ASSERT_EQ(totals.height, sum.height);
    ASSERT_EQ(totals.selected, sum.selected);
}

// Grouping from a change on gives what grouping from the beginning gives.
void expectConsistentGroups(Notebook& notebook)
{
    std::vector<std::pair<Cell*, bool>> before;
    for (Cell& cell : notebook.cells)
        before.emplace_back(cell.parentCell, cell.isHidden);
    ComputeAutomaticCellGroups(notebook);
    std::size_t i = 0;
    for (Cell& cell : notebook.cells) {
        ASSERT_EQ(cell.parentCell, before[i].first) << "cell " << i;
        ASSERT_EQ(cell.isHidden, before[i].second) << "cell " << i;
        ++i;
    }
}

void expectConsistentSelection(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    const int selected = notebook.cells.totals().selected;
    for (Cell& cell : notebook.cells)
        ASSERT_TRUE(cell.selectionLevel <= 0 || CellNthParent(cell, cell.selectionLevel)) << "no such group";
    switch (selection.type) {
    case NotebookSelection::Range:
        ASSERT_GT(selected, 0);
        ASSERT_GE(selection.anchorCell->selectionLevel, 0);
        break;
    case NotebookSelection::AtCell:
        ASSERT_EQ(selected, selection.isGap() ? 0 : 1);
        ASSERT_TRUE(selection.anchorCell->isLinked());
        break;
    case NotebookSelection::Content:
        ASSERT_EQ(selected, 0);
        ASSERT_TRUE(selection.content && OutermostCell(*selection.anchorCell).isLinked());
        break;
    default:
        ASSERT_EQ(selected, 0);
        ASSERT_EQ(selection.anchorCell, nullptr);
    }
}

// What the notebook lacks and has beside the state that is most like it.
std::string nearest(std::span<std::string const> states, std::string const& notebook)
{
    std::string least;
    for (std::string const& state : states) {
        const std::string found = test::difference(state, notebook);
        if (least.empty() || found.size() < least.size())
            least = found;
    }
    return least;
}

std::string withoutSelection(Notebook& notebook)
{
    DeselectAll(notebook);
    return test::cellsText(notebook);
}

}

TEST(RandomSteps, KeepNotebooksConsistent)
{
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 60);
    for (unsigned seed = start; seed < end; ++seed) {
        test::RandomNotebook run(seed);
        std::string trace = "SEED=" + std::to_string(seed) + "\n" + test::cellsText(*run.notebook);
        for (int count = 0; count < 40; ++count) {
            const bool isClick = run.takesClick();
            const std::string step = isClick ? run.click() : run.step();
            trace += step + "\n";
            SCOPED_TRACE(trace);
            if (std::getenv("TRACE"))
                std::fprintf(stderr, "%s\n", trace.c_str());
            const std::string faults = isClick ? "" : test::runNotebookSteps(*run.notebook, step);
            ASSERT_EQ(faults, "");
            ASSERT_NO_FATAL_FAILURE(expectConsistentTotals(*run.notebook));
            ASSERT_NO_FATAL_FAILURE(expectConsistentSelection(*run.notebook));
            ASSERT_NO_FATAL_FAILURE(expectConsistentGroups(*run.notebook));
        }
        SCOPED_TRACE(trace);
        const LiveOwner<Notebook> again = LiveOwner<Notebook>::make();
        WritingOptions options;
        options.lineWidth = -1;
        const std::string text = WriteNotebookText(*run.notebook, options);
        ASSERT_TRUE(ReadNotebookText(*again, CountedRef<StoredText>::make(text), ContentOrigin::ofUser()));
        ASSERT_EQ(withoutSelection(*run.notebook), withoutSelection(*again)) << text;
    }
}

// As people see it: whether f(x) is a call or a product is settled in the layout that follows a change of
// style.
static std::string laidOut(Notebook& notebook)
{
    for (Cell& cell : notebook.cells)
        LayoutCell(cell);
    return test::cellsAlone(notebook);
}

// All the way back and all the way forth the notebook is what it was after one step or another, in their
// order.
TEST(RandomSteps, AreTakenBackAndBroughtAgain)
{
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 60);
    for (unsigned seed = start; seed < end; ++seed) {
        test::RandomNotebook run(seed);
        Notebook& notebook = *run.notebook;
        std::string trace = "SEED=" + std::to_string(seed) + "\n" + test::cellsText(notebook);
        std::vector<std::string> states = {laidOut(notebook)};
        for (int count = 0; count < 25; ++count) {
            const std::string step = run.edit();
            trace += step + "\n";
            test::runNotebookSteps(notebook, step);
            SettleComposition();
            states.push_back(laidOut(notebook));
        }
        SCOPED_TRACE(trace);
        std::vector<std::string> wayBack = {states.back()};
        std::size_t place = states.size();
        while (notebook.changes().undo()) {
            const std::string now = laidOut(notebook);
            const std::size_t last = place;
            while (place > 0 && states[place - 1] != now)
                --place;
            ASSERT_GT(place, 0u) << wayBack.size() << " steps back it was never like this:"
                                 << nearest(std::span(states).first(last), now);
            wayBack.push_back(now);
        }
        ASSERT_EQ(wayBack.back(), states.front());
        for (std::size_t i = wayBack.size() - 1; i-- > 0;) {
            ASSERT_TRUE(notebook.changes().redo());
            ASSERT_EQ(laidOut(notebook), wayBack[i]) << "forth again, " << i << " steps before the last";
        }
    }
}

// Which groups are closed is not worth a question.
static std::string contentOf(Notebook& notebook)
{
    std::string text = test::cellsAlone(notebook);
    constexpr std::string_view hidden = " hidden";
    for (std::size_t at = 0; (at = text.find(hidden, at)) != text.npos;)
        text.erase(at, hidden.size());
    return text;
}

TEST(TakenBackSteps, AreNotAskedAbout)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["one", "Text"], Cell["two", "Text"])");
    for (char const* const steps : {"Down a !Undo", "b !Undo", "c Down*2 d !Undo !Undo", "!Redo !Undo"}) {
        test::runNotebookSteps(*notebook, steps);
        EXPECT_FALSE(notebook->isModified()) << steps;
    }
}

// A notebook that counts as saved holds what was saved, however it came back to that.
TEST(RandomSteps, AreAskedAboutUnlessTakenBack)
{
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 60);
    int returns = 0;
    for (unsigned seed = start; seed < end; ++seed) {
        test::RandomNotebook run(seed);
        Notebook& notebook = *run.notebook;
        std::string trace = "SEED=" + std::to_string(seed) + "\n" + test::cellsText(notebook);
        std::string saved;
        for (int count = 0; count < 40; ++count) {
            if (count % 10 == 0) {
                notebook.setModified(false);
                saved = contentOf(notebook);
                trace += "saved\n";
            }
            const bool isBack = count % 5 > 2;
            const std::string step = isBack ? "!Undo" : count % 7 == 6 ? "!Redo" : run.step();
            trace += step + "\n";
            test::runNotebookSteps(notebook, step);
            SettleComposition();
            SCOPED_TRACE(trace);
            if (!notebook.isModified()) {
                ASSERT_EQ(contentOf(notebook), saved);
            }
            returns += isBack && !notebook.isModified();
        }
    }
    EXPECT_GT(returns, 0);
}
