// What others ask of formula cells and of the cells in them.
#include "Boxes/Box.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxSlot.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EvaluationInput.h"
#include "Cells/InlineCell.h"
#include "Cells/InsertBoxes.h"
#include "Cells/Layout/CellLayout.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/FindInNotebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/NotebookScript.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>

namespace {

constexpr std::string_view WithInlineCell =
    "Cell[BoxData[RowBox[{\"a\", \"+\", Cell[BoxData[\"xy\"]], \"+\", \"b\"}]], \"Input\"]";

std::string textOf(Notebook& notebook)
{
    std::string text = test::cellsText(notebook);
    std::erase_if(text, [](char c) { return c == '\n' || c == ' '; });
    return text;
}

// As a palette does.
bool applyTemplate(Notebook& notebook, std::string content, SelectionAfterInsert placement = {})
{
    Clipboard clipboard;
    InsertionSettings use;
    if (placement != SelectionAfterInsert())
        use.placement = placement;
    use.fillsTemplate = true;
    return clipboard.setExpression(std::move(content)) && PasteFromClipboard(notebook, clipboard, use);
}

std::string inputOf(Cell& cell)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    const BoxSlot boxes = CellEvaluationInput(cell);
    SendBoxesToKernel(boxes.get(), link.get());
    const ExprRef content = ReadExprFromLink(link.get()), form = ReadExprFromLink(link.get());
    return ToUTF8(ExprToUnicode(content.get()).view()) + " " + ToUTF8(ExprToUnicode(form.get()).view());
}

}

TEST(TypesetCell, FillsTemplatesWithWhatIsSelected)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[RowBox[{\"a\", \"+\", \"b\"}]], \"Input\"]");
    test::runNotebookSteps(*notebook, "!MoveNext !SelectAll");
    EXPECT_TRUE(applyTemplate(*notebook, "BoxData[SqrtBox[\"\\[SelectionPlaceholder]\"]]"));
    EXPECT_EQ(textOf(*notebook), "Cell[BoxData[SqrtBox[RowBox[{\"a\",\"+\",\"b\"}]]],\"Input\"]<5,5>");
    test::runNotebookSteps(*notebook, "!Undo");
    EXPECT_NE(textOf(*notebook).find("BoxData[RowBox"), std::string::npos);
}

TEST(TypesetCell, MakesACellForATemplateBetweenCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    EXPECT_TRUE(applyTemplate(*notebook, "BoxData[FractionBox[\"1\", \"\\[Placeholder]\"]]",
                              SelectionAfterInsert::Placeholder));
    test::runNotebookSteps(*notebook, "\"2\"");
    EXPECT_EQ(textOf(*notebook), "Cell[BoxData[FractionBox[\"1\",\"2\"]],\"Input\"]<4,4>");
}

TEST(TypesetCell, FillsTemplatesInTexts)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[\"an x here\", \"Text\"]");
    SelectContent(*notebook, *notebook->cells.first(), 3, 4);
    EXPECT_TRUE(applyTemplate(*notebook,
                              "BoxData[SuperscriptBox[\"\\[SelectionPlaceholder]\", \"\\[Placeholder]\"]]"));
    test::runNotebookSteps(*notebook, "\"2\"");
    EXPECT_EQ(textOf(*notebook), "Cell[TextData[{\"an\",Cell[BoxData[SuperscriptBox[\"x\",\"2\"]]]"
                                 ",\"here\"}],\"Text\"]<inside3,3>");
}

TEST(TypesetCell, FillsTemplatesWithFormulasInTexts)
{
    constexpr char root[] = "BoxData[SqrtBox[\"\\[SelectionPlaceholder]\"]]";
    struct
    {
        std::string options, filled;
    } const cases[] = {
        {"\"Text\"", "\"an\",Cell[BoxData[SqrtBox[SuperscriptBox[\"x\",\"2\"]]]]"},
        {"\"Input\",DefaultNewCellStyle->\"Input\",TraditionalFunctionNotation->True",
         "\"an\",Cell[BoxData[SqrtBox[SuperscriptBox[\"x\",\"2\"]]]]"},
        {"\"Text\",AllowInlineCells->False", "\"an\",Cell[BoxData[SuperscriptBox[\"x\",\"2\"]]]"}};
    for (auto const& each : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            "Cell[TextData[{\"an \", Cell[BoxData[SuperscriptBox[\"x\", \"2\"]]]}], " + each.options + "]");
        SelectContent(*notebook, *notebook->cells.first(), 3, 4);
        applyTemplate(*notebook, root);
        EXPECT_NE(textOf(*notebook).find(each.filled), std::string::npos) << textOf(*notebook);
    }
}

TEST(TypesetCell, HasTheStyleThatItsTextGivesToNewOnes)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[\"an x\", \"Text\", DefaultNewInlineCellStyle->{FontWeight->\"Bold\"}]");
    SelectContent(*notebook, *notebook->cells.first(), 4, 4);
    test::runNotebookSteps(*notebook, "Command-/ \"2\"");
    EXPECT_TRUE(textOf(*notebook).starts_with(
        "Cell[TextData[{\"an\",Cell[BoxData[FractionBox[\"x\",\"2\"]],FontWeight->\"Bold\"]}]"))
        << textOf(*notebook);
}

TEST(TypesetCell, IsSearchedWithTheCellsInIt)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(WithInlineCell);
    ContentQuery query;
    query.text = u"y";
    EXPECT_TRUE(FindInNotebook(*notebook, query));
    EXPECT_TRUE(textOf(*notebook).ends_with("<inside1,2>")) << textOf(*notebook);
    query.text = u"b";
    EXPECT_TRUE(FindInNotebook(*notebook, query));
    EXPECT_TRUE(textOf(*notebook).ends_with("<6,7>")) << textOf(*notebook);
}

TEST(TypesetCell, IsFoundByWhatItShows)
{
    constexpr std::string_view formulas = R"(Cell["x + y", "Text"],
        Cell[BoxData[RowBox[{"z", ":=", RowBox[{"x", "+", "y"}]}]], "Input"],
        Cell[BoxData[RowBox[{SuperscriptBox["x", "2"], "+", SuperscriptBox["x", "2"]}]], "Input"])";
    const LiveOwner<Notebook> notebook = test::makeNotebook(formulas);
    test::runNotebookSteps(*notebook, "Down Shift-Right*5 !FindSelection");
    EXPECT_EQ(notebook->selection.anchorCell, notebook->cells.at(1));
    EXPECT_EQ(ToUTF8(SelectedPlainText(*notebook)), "x+y");
    SelectContent(*notebook, *notebook->cells.at(2), 0, 4);
    test::runNotebookSteps(*notebook, "!FindSelection");
    const ContentSelection::Range found = notebook->selection.content->range();
    EXPECT_EQ(found.start, 5);
    EXPECT_EQ(found.end, 9);
}

TEST(TypesetCell, LetsTheMouseIntoInlineCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(WithInlineCell);
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    Cell* const inside = CellScope(cell).shown().inlineCells().front();
    const Rect area = RectInOutermostCell(*inside, {0, 0, inside->measures.width, inside->measures.height});
    const Point middle = {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    EXPECT_EQ(&InnermostCellAt(cell, middle), inside);
    const std::unique_ptr<ContentPress> press =
        PressInContent(*notebook, cell, {area.left + 1, middle.y}, 1, false);
    EXPECT_EQ(notebook->selection.anchorCell, inside);
    press->dragTo({area.right, middle.y});
    EXPECT_TRUE(textOf(*notebook).ends_with("<inside0,2>")) << textOf(*notebook);
}

TEST(TypesetCell, TakesClicksInAllOfItsItem)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{"s", "=", GridBox[{{"one", "bbbbbbbbbbbb"}, {"c", Cell["de"]}}]}]], "Input"])");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    Cell* const inside = CellScope(cell).shown().inlineCells().front();
    const Rect area = RectInOutermostCell(*inside, {0, 0, inside->measures.width, inside->measures.height});
    for (const FixCoord x : {area.left - 5 * FixCoordsPerPoint, area.right + 5 * FixCoordsPerPoint}) {
        PressInContent(*notebook, cell, {x, (area.top + area.bottom) / 2}, 1, false);
        EXPECT_EQ(notebook->selection.anchorCell, inside);
        EXPECT_EQ(notebook->selection.content->range().start, x < area.left ? 0 : 2);
    }
}

TEST(TypesetCell, SendsWhatIsSelected)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(WithInlineCell);
    Cell& cell = *notebook->cells.first();
    EXPECT_EQ(inputOf(cell), "BoxData[\"\"] StandardForm");
    test::runNotebookSteps(*notebook, "!MoveNext !SelectNext");
    EXPECT_EQ(inputOf(cell), "BoxData[\"a\"] StandardForm");
    EXPECT_EQ(CellScope(cell).shown().asText(TextUse::Input, notebook->selection.content.get()), u"a");
    EXPECT_EQ(TextOfCell(cell, TextUse::Spelling), u"a+ \uFFFF +b");
}

TEST(TypesetCell, GoesOnWithTheTextBesideATable)
{
    constexpr char const* cases[][2] = {{"!MoveNext*5 \"z\"", R"(GridBox[{{"b"}}]]],"zd")"},
                                        {"!MoveNext*3 !MovePrevious \"z\"", R"("az",Cell)"}};
    for (auto const& [steps, expected] : cases) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell[TextData[{"a", Cell[BoxData[GridBox[{{"b"}}]]], "d"}], "Text"])");
        test::runNotebookSteps(*notebook, "!MoveNext " + std::string(steps));
        EXPECT_NE(textOf(*notebook).find(expected), std::string::npos) << textOf(*notebook);
    }
}

TEST(TypesetCell, BreaksStructuresThatWarnWithConsent)
{
    NoDialogMode = true; // which agrees
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        "Cell[BoxData[TagBox[RowBox[{\"a\", \"+\", \"b\"}], \"t\", DeletionWarning->True]], \"Input\"]");
    test::runNotebookSteps(*notebook, "!MoveNext !MoveNext*3 Backspace");
    NoDialogMode = false;
    EXPECT_EQ(textOf(*notebook).find("\"+\""), std::string::npos) << textOf(*notebook);
}

TEST(TypesetCell, KeepsWhatIsNestedTooDeep)
{
    constexpr int depth = 200;
    std::string text = "\"x\"";
    for (int i = 0; i < depth; ++i)
        text = "Cell[BoxData[FractionBox[\"1\"," + text + "]]]";
    const LiveOwner<Notebook> notebook = test::makeNotebook(text);
    test::runNotebookSteps(*notebook, "!MoveNext \"y\"");
    const std::string written = textOf(*notebook);
    std::size_t cells = 0;
    for (std::size_t at = 0; (at = written.find("Cell[", at)) != written.npos; ++at)
        ++cells;
    EXPECT_EQ(cells, depth);
}

// Its original may have stood elsewhere in its cell.
TEST(TypesetCell, StandsInItsOwnPlaceAsACopy)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell[BoxData["x"], "Input", CellMargins -> {{40, 0}, {0, 9}}])");
    Cell& original = *notebook->cells.first();
    ValidateCell(original);
    const LiveOwner<Notebook> other = test::makeNotebook("");
    Cell& copy = other->cells.insertBehind(DuplicateCell(original, *other));
    SetOwnCellStyle(copy, SetCellStyleRect(copy.ownStyle(), StyleOption::CellMargins, {}));
    ValidateCell(copy);
    const CellScope scope(copy);
    EXPECT_EQ(scope.shown().boxTree()->position, (Point{copy.frame.content.left, copy.frame.content.top}));
}
