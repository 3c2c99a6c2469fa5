// A notebook of random cells, and what somebody does to it who tries everything.
#pragma once

#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Support/NotebookScript.h"

#include <cstdlib>
#include <random>
#include <regex>
#include <utility>

namespace test {

// Where a random test begins, and how many rounds it takes: SEED=7 ROUNDS=100.
inline unsigned numberOr(char const* variable, unsigned otherwise)
{
    char const* const text = std::getenv(variable);
    return text ? unsigned(std::atoi(text)) : otherwise;
}

// Without the selection, and each written anew. Where its lines are broken, also within strings, and a run of
// words is divided, says nothing of it.
inline std::string cellsAlone(Notebook& notebook)
{
    static const std::regex divided(
        R"re((StyleBox\["(?:[^"\\]|\\.)*)",([^\]]*\]),StyleBox\["((?:[^"\\]|\\.)*",\2))re");
    std::string text;
    WritingOptions options;
    options.copiesStored = false;
    options.lineWidth = -1;
    for (Cell& cell : notebook.cells) {
        std::string written;
        bool isAfterBreak = false;
        for (char const character : ExprToString(ParseStringToExpr(WriteCellText(cell, options)).get())) {
            isAfterBreak = character == '\n' || (isAfterBreak && character == ' ');
            if (!isAfterBreak && !(character == ' ' && written.ends_with(',')))
                written += character;
        }
        while (written.find("StyleBox[") != written.rfind("StyleBox[")) {
            std::string joined = std::regex_replace(written, divided, "$1$3");
            if (joined.size() == written.size())
                break;
            written = std::move(joined);
        }
        text += std::to_string(CellGroupDepth(cell)) + (cell.isHidden ? " hidden " : " ") + written + '\n';
    }
    return text;
}

class RandomNotebook
{
public:
    enum class Window
    {
        Sometimes,
        Always
    };
    explicit RandomNotebook(unsigned seed, Window wanted = Window::Sometimes) : random(seed)
    {
        // What others have copied would make each run another one.
        test::runNotebookSteps(*test::makeNotebook(cell()), "!SelectAll !Copy");
        std::string cells;
        for (int count = int(below(9)); count > 0; --count)
            cells += (cells.empty() ? "" : ", ") + cell();
        notebook = test::makeNotebook(cells);
        if (below(3) == 0)
            notebook->setOwnStyle(
                SetCellStyleKeyword(notebook->ownStyle(), StyleOption::CellGrouping, CellGrouping::Manual));
        if (seed % 2 == 0)
            notebook->setStyleDefinitions(
                ParseStringToExpr(R"(Notebook[{Cell[StyleData[StyleDefinitions->"Default.nb"]]}])").get());
        if (below(3) == 0 || wanted == Window::Always)
            window = CountedRef<NotebookWindow>::make(*notebook);
    }

    bool takesClick() { return window && below(3) == 0; }
    // A click somewhere, or a press that is dragged about. Answers what it was.
    std::string click()
    {
        static constexpr unsigned modifiers[] = {0, 0, 0, ShiftKey, CtrlKey, AltKey};
        NotebookView& view = window->view();
        view.update();
        const Point point = somewhere();
        Cell* const cell = view.cellAt(point);
        if (!cell)
            return "a click beside the cells";
        const CellClick down{cell, view.inCell(*cell, point), 1 + int(below(3)),
                             modifiers[below(std::size(modifiers))]};
        std::string text = "a click at " + placeText(point) + " times " + std::to_string(down.clickCount) +
                           " with " + std::to_string(down.modifiers);
        const std::unique_ptr<NotebookPress> press = PressInNotebook(*notebook, down);
        if (!press)
            return text;
        for (std::size_t left = below(4); left > 0; --left) {
            view.update();
            const Point next = somewhere();
            text += ", to " + placeText(next);
            press->dragTo(view, next);
        }
        press->release(view, somewhere());
        return text;
    }

    std::string step()
    {
        static constexpr std::string_view steps[] = {
            "Down",
            "Up",
            "Left",
            "Right",
            "Down*5",
            "Up*3",
            "\"ab\"",
            "\"+1 \"",
            "Return",
            "Delete",
            "Backspace",
            "Shift-Down",
            "Shift-Up",
            "Shift-Right",
            "!SelectAll",
            "!ExpandSelection",
            "!FirstChildOfSelection",
            "!SelectNextCell",
            "!SelectPreviousCell",
            "!SelectNextLine",
            "!SelectPreviousLine",
            "!MoveNextCell",
            "!MovePreviousCell",
            "!Clear",
            "!Cut",
            "!Copy",
            "!Paste",
            "!Paste:All",
            "!Undo",
            "!Undo",
            "!CellGroup",
            "!CellUngroup",
            "!OpenCloseGroup",
            "!OpenCloseGroup:After",
            "!SelectionOpenAllGroups",
            "!SelectionCloseAllGroups",
            "!Copy",
            "!Cut",
            "!Paste",
            "!Paste",
            "!ToggleCellFormat",
            "!CellMerge",
            "!CellSplit",
            "!SelectionDuplicateCell",
            "!SelectionCreateCell",
            "!Style:\"Section\"",
            "!Style:\"Text\"",
            "!Style:\"Input\"",
            "!Style:\"Item\"",
            "!Style:\"Item\"",
            "!SelectionConvert:Bitmap",

            "!Tab",
            "~\"ni\"",
            "~\"nih\"",
            "~=\"\u65e5\"",
            "!CompleteSelection",
            "!FindSelection",
            "!FindNext",
            "!CopyCell",
            "!PasteApply",
            "!Editable",
            "!Deletable",
            "!CellOpen",
            "!SelectionDuplicateCell:\"AfterCell\"",
            "!SelectionCreateCell:\"BeforeCell\"",
            "!Fraction",
            "!NewRow",
            "!MoveNextPlaceHolder",
            "!MovePreviousPlaceHolder",
            "!FontWeight:\"Bold\"",
            "!FontSize:18",
            "!FontColor:RGBColor[1,0,0]",
            "!PlainFace",
            "!Style:\"DisplayFormula\"",
            "!Style:\"Code\"",
            "!Superscript",
            "!Radical",
            "!NewColumn",
            "!CellParenthesize",
            "!CellUnbracket",
            "!ReplaceParent",
            "!SelectionConvert:TraditionalForm",
            "!SelectionConvert:InputForm",
            "!DeletePreviousWord",
            "!DeleteLineEnd",
            "!InsertNewGraphic",
            "!SelectNextWord",
            "\"(x\"",
            "\"^\"",
        };
        return std::string(steps[below(std::size(steps))]);
    }

    // One that changes the notebook by no way but its edits: to look for something opens groups.
    std::string edit()
    {
        std::string text = step();
        return text.starts_with("!Find") || text == "!Undo" ? edit() : text;
    }

    std::size_t below(std::size_t limit) { return random() % limit; }
    Point somewhere()
    {
        const Rect area = window->view().area();
        const auto place = [&](FixCoord length) { return FixCoord(below(std::size_t(length))); };
        return {place(area.width()), place(std::min(area.height(), 300 * FixCoordsPerPoint))};
    }

    LiveOwner<Notebook> notebook;
    CountedRef<NotebookWindow> window; // null for a notebook without one

private:
    static std::string placeText(Point point)
    {
        return std::to_string(point.x) + "," + std::to_string(point.y);
    }
    std::string cell()
    {
        static constexpr std::string_view cells[] = {
            "Cell[\"Title\", \"Title\"]",
            "Cell[\"One\", \"Section\"]",
            "Cell[\"Sub\", \"Subsection\"]",
            "Cell[\"Some text\", \"Text\"]",
            "Cell[\"First\", \"ItemNumbered\"]",
            "Cell[BoxData[FormBox[\"x\", TraditionalForm]], \"DisplayFormulaNumbered\"]",
            "Cell[TextData[{\"See \", CounterBox[\"ItemNumbered\"], \" and \", "
            "Cell[BoxData[CounterBox[\"Section\"]]]}], "
            "\"Text\"]",
            "Cell[BoxData[\"x\"], \"Input\"]",
            "Cell[BoxData[RowBox[{\"a\", \"+\", \"b\"}]], \"Input\"]",
            "Cell[BoxData[\"2\"], \"Output\"]",
            "Cell[BoxData[SuperscriptBox[\"x\", \"2\"]], \"Output\"]",
            "Cell[TextData[{\"one \", Cell[BoxData[\"x\"]], \" two\"}], \"Text\"]",
            "Cell[\"\", \"Text\"]",
            "Cell[\"a\", \"Text\", Editable->False]",
            "Cell[\"ba\", \"Text\", Deletable->False]",
            "Cell[\"a b\", \"Input\", CellOpen->False]",
            "Cell[BoxData[{}], \"Input\"]",
            "foo[x]",
            "Cell[BoxData[RowBox[{\"a\", Cell[BoxData[FractionBox[\"x\", \"y\"]]], \"b\"}]], \"Input\"]",
            "Cell[BoxData[GridBox[{{\"a\", Cell[BoxData[\"\"]]}, {\"c\", \"d\"}}]], \"Input\"]",
            "Cell[CellGroupData[{Cell[\"Shut\", \"Section\"], Cell[\"in\", \"Text\"]}, Closed]]",
            "Cell[CellGroupData[{Cell[\"Part\", \"Section\"], Cell[\"1\", \"Text\"], Cell[\"2\", \"Text\"]}, "
            "{2}]]",
            R"(Cell[TextData[{"a ", StyleBox["bold one", FontWeight->"Bold"], " b"}], "Text", CellTags->"a"])",
            R"(Cell["on two\nlines", "Text", Background->RGBColor[1,1,0]])",
            R"(Cell[BoxData[{RowBox[{"a", "+", "b"}], "\n", RowBox[{"f", "[", "\"s\"", "]"}]}], "Input"])",
            R"(Cell[BoxData[GridBox[{{"a", "b", "c"}, {"d", "e", "f"}}]], "Output"])",
            R"(Cell[BoxData[GraphicsBox[{DiskBox[{0, 0}], InsetBox["r", {0, 0}]}, Axes->True]], "Output"])",
            "foo[x]",
            "Cell[BoxData[RowBox[{\"a\", Cell[BoxData[FractionBox[\"x\", \"y\"]]], \"b\"}]], \"Input\"]",
            "Cell[BoxData[GridBox[{{\"a\", Cell[BoxData[\"\"]]}, {\"c\", \"d\"}}]], \"Input\"]",
            "Cell[CellGroupData[{Cell[\"Shut\", \"Section\"], Cell[\"in\", \"Text\"]}, Closed]]",
            "Cell[CellGroupData[{Cell[\"Part\", \"Section\"], Cell[\"1\", \"Text\"], Cell[\"2\", \"Text\"]}, "
            "{2}]]",
        };
        return std::string(cells[below(std::size(cells))]);
    }

    std::mt19937 random;
};

}
