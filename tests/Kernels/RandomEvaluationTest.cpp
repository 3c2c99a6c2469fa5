// Whatever people do while a kernel works, every evaluation ends, and no cell stays marked.
#include "Cells/Cell.h"
#include "Editing/Undo.h"
#include "Foundation/InternedStrings.h"
#include "Kernels/InterruptProtocol.h"
#include "Kernels/KernelService.h"
#include "Notebook/CellGroups.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/RandomNotebook.h"
#include "Support/Evaluating.h"

#include <gtest/gtest.h>
#include <random>

namespace {

constexpr char const* Inputs[] = {
    "1+1",
    "x",
    "Print[\"a\"]",
    "Do[Print[i], {i, 20}]",
    "Pause[0.01]",
    "1/0",
    "f[",
    "Message[f::a]",
    "Abort[]",
    "Do[Pause[0.01], {30}]",
    "NotebookDelete[EvaluationNotebook[]]",
    "SelectionMove[EvaluationNotebook[], All, Notebook]; NotebookDelete[EvaluationNotebook[]]",
    "NotebookWrite[EvaluationNotebook[], Cell[\"b\", \"Text\"]]",
    "CellPrint[Cell[\"c\", \"Print\"]]",
    "SelectionMove[EvaluationNotebook[], Previous, Cell, 2]",
    "SelectionEvaluate[EvaluationNotebook[]]"};

// Notebook scripts know these.
constexpr char const* Acts[] = {"Up",     "Down",  "Left", "Right",  "Shift-Down", "\"2\"",      "Backspace",
                                "Delete", "!Undo", "!Cut", "!Paste", "!CellMerge", "!CellSplit", "!SelectAll",
                                "!Clear", "!Copy", "Home", "End",    "!CellGroup"};

class RandomSession
{
public:
    explicit RandomSession(unsigned seed) : random(seed)
    {
        std::string cells;
        for (int count = 0; count < 6; ++count)
            cells +=
                (count ? ", Cell[BoxData[\"" : "Cell[BoxData[\"") + escaped(pick(Inputs)) + "\"], \"Input\"]";
        notebook = test::makeNotebook(cells);
    }

    std::string step()
    {
        switch (random() % 8) {
        case 0:
            EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
            return "evaluate all";
        case 1:
            EvaluateSelectedCells(*notebook, {});
            return "evaluate";
        case 2:
            if (Kernel* const kernel = KernelForPlace({*notebook, nullptr}, Launch::Never);
                kernel && kernel->isEvaluating())
                AbortEvaluation(*kernel);
            return "abort";
        case 3:
        case 4:
            for (int turn = int(random() % 60); turn > 0; --turn)
                ServiceKernels();
            return "serve";
        default:
            const std::string act = pick(Acts);
            test::runNotebookSteps(*notebook, act);
            return act;
        }
    }

    LiveOwner<Notebook> notebook;

private:
    template <std::size_t size>
    char const* pick(char const* const (&list)[size])
    {
        return list[random() % size];
    }
    static std::string escaped(std::string text)
    {
        for (std::size_t at = 0; (at = text.find('"', at)) != text.npos; at += 2)
            text.insert(at, "\\");
        return text;
    }

    std::mt19937 random;
};

}

TEST(RandomEvaluation, Ends)
{
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 15);
    for (unsigned seed = start; seed < end; ++seed) {
        RandomSession session(seed);
        std::string trace = "SEED=" + std::to_string(seed) + "\n" + test::cellsText(*session.notebook);
        for (int count = 0; count < 40; ++count) {
            trace += session.step() + "\n";
            SCOPED_TRACE(trace);
            Cell* const selected = session.notebook->selection.anchorCell;
            ASSERT_TRUE(!selected || &OutermostCell(*selected).notebook() == session.notebook.get());
            if (std::getenv("TRACE"))
                std::fprintf(stderr, "%s\n", trace.c_str());
        }
        SCOPED_TRACE(trace);
        ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*session.notebook); }));
        for (Cell const& cell : session.notebook->cells)
            ASSERT_EQ(cell.queuedEvaluations + cell.runningEvaluations, 0)
                << test::cellsText(*session.notebook);
    }
}

static std::string withoutLabels(Notebook& notebook)
{
    return std::regex_replace(test::cellsAlone(notebook), std::regex(R"(,CellLabel->"[^"]*")"), "");
}

// Also what came after some of it was taken back, and whatever was moved meanwhile.
TEST(RandomEvaluation, IsTakenBack)
{
    constexpr char const* written[] = {"1+1", "f[", "Print[2]", "Pause[0.002];3", "x", "1/0"};
    constexpr char const* done[] = {"Up",    "Down", "\"2\"",  "!Undo", "!Undo",
                                    "!Redo", "!Cut", "!Paste", "Delete"};
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 15);
    for (unsigned seed = start; seed < end; ++seed) {
        std::mt19937 random(seed);
        std::string cells;
        for (int i = 0; i < 4; ++i)
            cells += std::string(i ? ", " : "") + "Cell[CellGroupData[{Cell[BoxData[\"" +
                     written[random() % std::size(written)] + "\"], \"Input\"], Cell[BoxData[\"old" +
                     std::to_string(i) + "\"], \"Output\"]}, Open]]";
        const auto notebook = test::makeNotebook(cells);
        const std::string before = withoutLabels(*notebook);
        std::string trace = "SEED=" + std::to_string(seed) + "\n" + before;
        for (int count = 0; count < 20; ++count) {
            const unsigned kind = random() % 5;
            const int place = int(random() % unsigned(notebook->cells.size() + 1));
            if (kind == 0)
                EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
            if (kind == 2 && place < notebook->cells.size()) {
                Cell& cell = *notebook->cells.at(place);
                Cell& head = cell.parentCell ? *cell.parentCell : cell;
                SelectCellRange(*notebook, head, LastCellOfGroup(head));
            }
            for (unsigned turn = kind == 1 ? random() % 60 : 0; turn > 0; --turn)
                ServiceKernels();
            std::string act = kind == 0   ? "evaluate"
                              : kind == 1 ? "serve"
                                          : "select " + std::to_string(place);
            if (kind > 2)
                test::runNotebookSteps(*notebook, act = done[random() % std::size(done)]);
            trace += act + "\n";
        }
        ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
        while (notebook->changes().undo()) {
        }
        ASSERT_EQ(withoutLabels(*notebook), before) << trace;
    }
}
