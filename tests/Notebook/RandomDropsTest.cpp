// Cells, words and formulas are dragged about, and cut and pasted elsewhere. Each character of the notebook
// stands in it once, whatever becomes of it.
#include "Export/ExportForms.h"
#include "Notebook/Clipboard/CellDrag.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/RandomNotebook.h"

#include <gtest/gtest.h>
#include <map>

namespace {

class Characters
{
public:
    explicit Characters(unsigned seed) : random(seed) {}

    std::string cells()
    {
        std::string text = cell(0);
        for (unsigned count = 1 + below(5); count > 0; --count)
            text += ", " + cell(0);
        return text;
    }

    // How often each stands there.
    static std::map<std::string, int> count(Notebook& notebook)
    {
        constexpr std::size_t length = std::string_view("\\:4e00").size();
        WritingOptions options;
        options.lineWidth = -1;
        std::map<std::string, int> counts;
        for (Cell& cell : notebook.cells) {
            const std::string text = WriteCellText(cell, options);
            for (std::size_t at = 0; (at = text.find("\\:", at)) != text.npos; at += length)
                ++counts[text.substr(at, length)];
        }
        return counts;
    }

private:
    unsigned below(unsigned limit) { return unsigned(random() % limit); }
    std::string next()
    {
        char text[8];
        std::snprintf(text, sizeof text, "\\:%04x", 0x4E00 + number++);
        return text;
    }

    // # stands for a character, @ for a cell.
    std::string cell(int depth)
    {
        static constexpr char const* cells[] = {
            R"(Cell["###", "Text"])",
            R"(Cell["##", "Section"])",
            R"(Cell["##", "Item"])",
            R"(Cell[BoxData["##"], "Input"])",
            R"(Cell[BoxData[RowBox[{"#", "+", FractionBox["#", "#"]}]], "Input"])",
            R"(Cell[TextData[{"##", Cell[BoxData[RowBox[{"#", "+", "#"}]]], "##"}], "Text"])",
            R"(Cell[BoxData[RowBox[{"#", "+", Cell["###", "Text"], "+", "#"}]], "Input"])",
            R"(Cell[BoxData[GridBox[{{"#", Cell[BoxData["##"]]}, {"#", "#"}}]], "Input"])",
            R"(Cell[TextData[{"##", Cell[TextData[{"##", Cell[BoxData["##"]]}]], "#"}], "Text"])",
            R"(Cell[CellGroupData[{@, @, @}, Closed]])",
            R"(Cell[CellGroupData[{Cell["##", "Section"], @, @}, {2}]])",
        };
        constexpr unsigned groups = 2;
        std::string text;
        for (char const* c = cells[below(unsigned(std::size(cells)) - (depth ? groups : 0))]; *c; ++c)
            text += *c == '#' ? next() : *c == '@' ? cell(depth + 1) : std::string(1, *c);
        return text;
    }

    std::mt19937 random;
    int number = 0;
};

class Mover
{
public:
    explicit Mover(unsigned seed)
        : random(seed), notebook(test::makeNotebook(Characters(seed).cells())),
          window(CountedRef<NotebookWindow>::make(*notebook))
    {}

    // What he has done; empty when there was nothing to move.
    std::string move()
    {
        select();
        if (SelectedCells(*notebook).empty())
            return {};
        return below(2) == 0 ? drag() : cutAndPaste();
    }

private:
    unsigned below(unsigned limit) { return unsigned(random() % limit); }

    Point somewhere()
    {
        NotebookView& view = window->view();
        view.update();
        const auto height = std::min<std::int64_t>(notebook->cells.totals().height, view.area().height());
        const FixCoord x = below(3) == 0 ? view.area().width() - FixCoord(below(40)) * FixCoordsPerPoint
                                         : FixCoord(40 + below(200)) * FixCoordsPerPoint;
        return {x, FixCoord(below(unsigned(std::max<std::int64_t>(height, 1))))};
    }
    std::unique_ptr<NotebookPress> press(Point point, int clicks)
    {
        Cell* const cell = window->view().cellAt(point);
        return cell ? PressInNotebook(*notebook, {cell, window->view().inCell(*cell, point), clicks, 0})
                    : nullptr;
    }
    void select()
    {
        if (const std::unique_ptr<NotebookPress> held = press(somewhere(), 1 + int(below(2)))) {
            const Point end = somewhere();
            held->dragTo(window->view(), end);
            held->release(window->view(), end);
        }
        if (below(4) == 0)
            test::runNotebookSteps(*notebook, "!ExpandSelection");
    }

    std::string drag()
    {
        Clipboard probe;
        if (!CopySelection(*notebook, probe))
            return {};
        const Point point = somewhere();
        Cell* const cell = window->view().cellAt(point);
        const DropPlace place = FindDropPlace(cell, cell ? window->view().inCell(*cell, point) : point);
        const SelectionDrag drag(*notebook);
        const bool isTaken =
            DropInNotebook(*notebook, place, GetSystemClipboard(), false) != DropAction::None;
        return "dropped at part " + std::to_string(place.part) + ", position " +
               std::to_string(place.position) + (isTaken ? "" : ", and refused");
    }
    // Only where nothing is replaced.
    std::string cutAndPaste()
    {
        const std::string before = test::cellsText(*notebook);
        test::runNotebookSteps(*notebook, "!Cut");
        if (test::cellsText(*notebook) == before)
            return {};
        const Point point = somewhere();
        if (const std::unique_ptr<NotebookPress> held = press(point, 1))
            held->release(window->view(), point);
        NotebookSelection const& selection = notebook->selection;
        const bool isCaret = selection.content && selection.content->range().isCaret();
        if (!isCaret && !selection.isGap())
            test::runNotebookSteps(*notebook, "!Undo");
        else
            test::runNotebookSteps(*notebook, "!Paste");
        return "cut and pasted";
    }

    std::mt19937 random;

public:
    LiveOwner<Notebook> const notebook;

private:
    CountedRef<NotebookWindow> const window;
};

}

TEST(RandomDrops, LoseNothing)
{
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 60);
    for (unsigned seed = start; seed < end; ++seed) {
        Mover mover(seed);
        Notebook& notebook = *mover.notebook;
        const std::map<std::string, int> before = Characters::count(notebook);
        for (int count = 0; count < 6; ++count) {
            const std::string shown = test::cellsText(notebook);
            const std::string done = mover.move();
            ASSERT_EQ(Characters::count(notebook), before) << "SEED=" << seed << "\nbefore\n"
                                                           << shown << done << "\nafter\n"
                                                           << test::cellsText(notebook);
        }
    }
}
