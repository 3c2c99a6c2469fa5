// What goes through the clipboard, within the program and to others and back.
#include "Boxes/NoKernels.h"
#include "Cells/CellCode.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Editing/Undo.h"
#include "Export/DrawnCells.h"
#include "Export/ExportForms.h"
#include "Export/OfferedFlavors.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/ReadNotebook.h"
#include "Files/RTF/RTFReader.h"
#include "Files/WriteCell.h"
#include "Foundation/ByteArray.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/ProgramState.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Clipboard/CellDrag.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/Clipboard/PastedText.h"
#include "Notebook/Clipboard/SelectedText.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/View/DockedCells.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Platform/Sound/Sound.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Evaluating.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>
#include <regex>

using namespace std::string_literals;

namespace {

void copyElsewhere(ExchangedItem item)
{
    ApplicationClipboard().clear();
    PutSystemClipboard({{std::move(item)}});
}

std::string pasted(std::string_view cells, std::string_view steps)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
    EXPECT_EQ(test::runNotebookSteps(*notebook, steps), "");
    DeselectAll(*notebook);
    return test::cellsText(*notebook);
}

// As that of a kernel with texts for input.
void useOtherLanguage(Notebook& notebook)
{
    CellStyle* const style =
        SetCellStyleBool(notebook.ownStyle(), StyleOption::TraditionalFunctionNotation, true);
    notebook.setOwnStyle(SetCellStyleString(style, StyleOption::CommonDefaultFormatTypesInput, "TextForm"));
}

}

// Links and numbers, in whole cells and in what is selected in one, also of another window that has been
// opened by itself.
TEST(Clipboard, PastedReferencesNameTheSameFiles)
{
    const test::TemporaryDirectory folder;
    folder.write("one/basics.nb", R"(Notebook[{Cell["a", "Text", CellTags -> "there"]}])");
    const LiveOwner<Notebook> own = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*own, folder.write("one/own.nb", R"(Notebook[{Cell[TextData[{
        "see ", CounterBox["Section", {"basics.nb", "there"}], " in ",
        ButtonBox["it", BaseStyle -> "Hyperlink", ButtonData -> {"basics.nb", "there"}], " or ",
        ButtonBox["it", BaseStyle -> "Hyperlink", ButtonData -> {"missing.nb", None}]}], "Text"]}])")));
    own->origin = ContentOrigin::ofUser();
    Cell& cell = *own->cells.first();
    const std::pair<std::string, std::string> cases[] = {{folder / "one/new.nb", "basics.nb"},
                                                         {folder / "two/new.nb", "../one/basics.nb"},
                                                         {folder / "new.nb", "one/basics.nb"},
                                                         {"", folder / "one/basics.nb"}};
    for (auto const& [target, name] : cases)
        for (auto const& [isPiece, isElsewhere] :
             {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
            SelectBracket(*own, cell);
            if (isPiece)
                SelectContent(*own, cell, 0, CellScope(cell).shown().length());
            Clipboard copied;
            ASSERT_TRUE(CopySelection(*own, copied));
            const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["", "Text"])");
            notebook->filePath = target;
            SelectContent(*notebook, *notebook->cells.first(), 0, 0);
            if (isElsewhere) {
                ExchangedItem item;
                item.addFormat(ExchangeFormat::Cells,
                               RenderInExchangeFormat(copied, ExchangeFormat::Cells).value_or(""));
                copyElsewhere(std::move(item));
                ASSERT_EQ(test::runNotebookSteps(*notebook, "!Paste"), "");
            } else {
                ASSERT_TRUE(PasteFromClipboard(*notebook, copied));
            }
            const ExprRef pasted = ParseStringToExpr(WriteCellText(*notebook->cells.last()));
            const std::string text(ExprToInputText(pasted.get())->text());
            for (std::string const& reference :
                 {R"("Section", {")" + name + '"', R"(ButtonData->{")" + name + '"', R"({"missing.nb", )"s})
                EXPECT_NE(text.find(reference), text.npos) << reference << " in " << text;
        }
}

// An article moves into another one piece by piece, and both have figures of the same names.
TEST(Clipboard, ReferencesFindTheirCellsWhicheverComesFirst)
{
    const test::TemporaryDirectory folder;
    const auto article = [&](std::string const& name, std::string const& words, std::string const& more) {
        LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        const std::string cells =
            R"(Cell["Picture of )" + words + R"(", "Text", CellTags -> "fig"], )" + more;
        EXPECT_TRUE(ReadNotebookFile(*notebook, folder.write(name, "Notebook[{" + cells + "}]")));
        return notebook;
    };
    const std::string reference = R"(Cell[TextData[{"see ", CounterBox["Figure", "fig"]}], "Text"])",
                      common = R"(, Cell["a", "Text", CellTags -> "a"], Cell["b", "Text", CellTags -> "b"])";
    struct
    {
        std::vector<int> order; // in which the first and second cell of the other article come
        bool isVersion;
        std::string referred;
    } const cases[] = {
        {{1, 2}, false, "fig-two"}, {{2, 1}, false, "fig-two"}, {{2}, false, "fig-two"}, {{2}, true, "fig"}};
    for (auto const& [order, isVersion, referred] : cases)
        for (auto* const take : {CopySelection, CutSelection}) {
            const LiveOwner<Notebook> one = article("one.nb", "soup", reference + common);
            const LiveOwner<Notebook> two = article("two.nb", "bread", reference + (isVersion ? common : ""));
            const std::vector<LiveRef<Cell>> moved = {*two->cells.first(), *two->cells.first()->node().next};
            for (const int cell : order) {
                SelectBracket(*two, *moved[std::size_t(cell - 1)]);
                Clipboard taken;
                ASSERT_TRUE(take(*two, taken));
                SelectGapBehindCells(*one);
                ASSERT_TRUE(PasteFromClipboard(*one, taken, {.addedBrackets = AddedBrackets::Formulas}));
            }
            const std::string cells = test::cellsText(*one);
            const std::string pasted = cells.substr(cells.find("\"b\""));
            EXPECT_NE(pasted.find(R"(CounterBox["Figure", ")" + referred + R"("])"), pasted.npos) << cells;
            EXPECT_EQ(pasted.find(R"(CellTags->"fig-two")") != pasted.npos, order.size() == 2) << cells;
        }
}

// Where nobody has said which that is, it is the one of the notebook.
TEST(Clipboard, TextsStayInTheLanguageOfTheirAuthor)
{
    const auto article = [](std::string const& language) {
        LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        const std::string option = language.empty() ? "" : ", DefaultNaturalLanguage->\"" + language + '"';
        EXPECT_TRUE(ReadNotebookText(*notebook, CountedRef<StoredText>::make(R"(Notebook[{Cell["a", "Text"],
            Cell[BoxData["b"], "Input"]})" + option + "]"),
                                     ContentOrigin::ofUser()));
        return notebook;
    };
    struct
    {
        std::string from, to, said;
    } const cases[] = {{"German", "English", "German"},
                       {"German", "", "German"},
                       {"German", "German", ""},
                       {"", "German", ""}};
    for (auto const& [from, to, said] : cases)
        for (const bool isElsewhere : {false, true}) {
            const LiveOwner<Notebook> source = article(from), target = article(to);
            test::runNotebookSteps(*source, "!SelectAll !Copy");
            if (isElsewhere) {
                ExchangedItem item;
                item.addFormat(ExchangeFormat::Cells, GetSystemClipboard().data(ExchangeFormat::Cells));
                copyElsewhere(std::move(item));
            }
            SelectGapBehindCells(*target);
            ASSERT_EQ(test::runNotebookSteps(*target, "!Paste"), "");
            const std::string option = said.empty() ? "" : ",\nDefaultNaturalLanguage->\"" + said + '"';
            EXPECT_EQ(WriteCellText(*target->cells.at(2)), "Cell[\"a\", \"Text\"" + option + "]");
            EXPECT_EQ(WriteCellText(*target->cells.at(3)), WriteCellText(*source->cells.at(1)));
            target->changes().undo();
            EXPECT_EQ(target->cells.size(), 2);
        }
    // Words are in the language of their cell, wherever they go.
    for (const bool isElsewhere : {false, true}) {
        const LiveOwner<Notebook> source = test::makeNotebook(
            R"(Cell["Das sind W\[ODiaeresis]rter. Ja!", "Text", DefaultNaturalLanguage->"German"])");
        SelectContent(*source, *source->cells.first(), 0, 16);
        test::runNotebookSteps(*source, "!Copy");
        if (isElsewhere) {
            ExchangedItem item;
            item.addFormat(ExchangeFormat::Cells, GetSystemClipboard().data(ExchangeFormat::Cells));
            copyElsewhere(std::move(item));
        }
        const LiveOwner<Notebook> target = article("English");
        ASSERT_EQ(test::runNotebookSteps(*target, "@2 End Down !Style:\"Text\" !Paste"), "");
        EXPECT_EQ(WriteCellText(*target->cells.last()),
                  "Cell[\"Das sind W\\[ODiaeresis]rter.\", \"Text\",\nDefaultNaturalLanguage->\"German\"]");
    }
    test::runNotebookSteps(*article("German"), "!SelectAll !Copy");
    ExchangedItem words;
    words.addFormat(ExchangeFormat::Text, "Words of others.");
    copyElsewhere(std::move(words));
    const LiveOwner<Notebook> target = article("English");
    ASSERT_EQ(test::runNotebookSteps(*target, "@2 End Down !Style:\"Text\" !Paste"), "");
    EXPECT_EQ(WriteCellText(*target->cells.last()), R"(Cell["Words of others.", "Text"])");
}

// What is in the language of both is for the session of the notebook that it comes to.
TEST(Clipboard, CodeStaysWithTheKernelThatKnowsItsLanguage)
{
    test::configureKernel("Python", R"("NotebookOptions" -> {TraditionalFunctionNotation -> True,
        CommonDefaultFormatTypes -> {"Input" -> TextForm}})");
    const auto notebookOf = [](char const* kernel) {
        LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["f x", "Input"], Cell["a", "Text"])");
        notebook->setOwnStyle(
            SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, InternText(kernel)));
        return notebook;
    };
    constexpr struct
    {
        char const *from, *to, *kept;
    } cases[] = {{"Python", "Automatic", "Python"},
                 {"Automatic", "Python", "Local"},
                 {"Python", "Python", ""},
                 {"Second", "Automatic", ""}};
    for (auto const& [from, to, kept] : cases) {
        const LiveOwner<Notebook> source = notebookOf(from), target = notebookOf(to);
        test::runNotebookSteps(*source, "!SelectAll");
        Clipboard taken;
        ASSERT_TRUE(CopySelection(*source, taken));
        ASSERT_TRUE(PasteFromClipboard(*target, taken, {.addedBrackets = AddedBrackets::Formulas}));
        const auto keptAt = [&](int cell) {
            CellStyle* const own = target->cells.at(cell)->ownStyle();
            constexpr StyleOption option = StyleOption::Evaluator;
            return CellStyleSetsOption(own, option) ? GetCellStyleString(own, option) : "";
        };
        EXPECT_STREQ(keptAt(0), kept) << from << " to " << to;
        EXPECT_STREQ(keptAt(1), "") << "nobody evaluates it";
    }
    ApplyGlobalOptionChanges(MarkCellStyleOption(GetGlobalCellStyle(), StyleOption::EvaluatorNames, false));
}

TEST(Clipboard, PiecesPastedOverThemselvesChangeNothing)
{
    constexpr std::string_view cells[] = {
        R"~(Cell[TextData[{"one ", StyleBox["two", FontWeight -> "Bold"], " three"}], "Text"])~",
        R"~(Cell[BoxData[RowBox[{RowBox[{"a", "+", SqrtBox["b"]}], "=", FractionBox["c", "d"]}]], "Input"])~",
        R"~(Cell[BoxData[RowBox[{"f", "[", RowBox[{"\"a b\"", ",", SuperscriptBox["x", "2"]}], "]"}]], "Input"])~",
        R"~(Cell[BoxData[{RowBox[{"a", "+", "b"}], "\n", GridBox[{{"1", "2"}, {"3", "4"}}]}], "Input"])~",
        R"~(Cell[BoxData[RowBox[{"x_1", "+", RowBox[{"2.5E-3", "*", "%pi"}]}]], "Input"])~"};
    for (std::string_view const text : cells) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(text);
        if (text.find("x_1") != text.npos)
            useOtherLanguage(*notebook);
        Cell& cell = *notebook->cells.first();
        // As it is written after an edit.
        SelectContent(*notebook, cell, 0, 0);
        test::runNotebookSteps(*notebook, "\"x\" Backspace");
        const std::string before = WriteCellText(cell);
        const int length = CellScope(cell).shown().length();
        for (int start = 0; start < length; ++start)
            for (int end = start + 1; end <= length; ++end) {
                Clipboard clipboard, fromText;
                SelectContent(*notebook, cell, start, end);
                if (!CopySelection(*notebook, clipboard))
                    continue;
                ASSERT_TRUE(PasteFromClipboard(*notebook, clipboard));
                ASSERT_EQ(WriteCellText(cell), before) << start << " to " << end;
                SelectContent(*notebook, cell, start, end);
                ASSERT_TRUE(fromText.setExpression(clipboard.expression())) << clipboard.expression();
                ASSERT_TRUE(fromText.holdsPiece());
                PasteFromClipboard(*notebook, fromText);
                LayoutCell(cell);
                ASSERT_EQ(WriteCellText(cell), before) << clipboard.expression();
            }
    }
}

TEST(Clipboard, FormulasBetweenInputsOfTextComeIntoAText)
{
    for (char const* const paste : {"!Paste", "!PasteApply:Placeholder"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"~(Cell[BoxData["\[Alpha]"], "Input"])~");
        useOtherLanguage(*notebook);
        test::runNotebookSteps(*notebook, std::string("@1 Home Shift-End !Copy Down ") + paste + " =1");
        EXPECT_EQ(WriteCellText(*notebook->cells.last()), R"~(Cell["\[Alpha]=1", "Input"])~") << paste;
        test::runNotebookSteps(*notebook, "!Undo*2");
        EXPECT_EQ(notebook->cells.first(), notebook->cells.last()) << paste;
    }
}

// The kernel's language is none of this program's: a result is a text, and formulas stand among text.
TEST(Clipboard, ResultsInOtherLanguagesKeepTheirValue)
{
    struct
    {
        std::string result, steps, input;
    } const cases[] = {
        {"1.5E-12*x_1", R"~(!Paste Shift-Home Command-/ "2")~",
         R"~(FractionBox[RowBox[{"1.5E-12","*","x_1"}],"2"])~"},
        {"1.5b0*x", R"~(!Paste Shift-Home Command-^ "2")~",
         R"~(SuperscriptBox[RowBox[{"(",RowBox[{"1.5b0","*","x"}],")"}],"2"])~"},
        {"b_1+a", R"~("3" Shift-Home Command-/ "2*" !Paste)~",
         R"~(FractionBox["3",RowBox[{"2","*",RowBox[{"(",RowBox[{"b_1","+","a"}],")"}]}]])~"},
        {"'f+%e", R"~("3" Shift-Home Command-/ "2-" !Paste)~",
         R"~(FractionBox["3",RowBox[{"2","-",RowBox[{"(",RowBox[{"'f","+","%e"}],")"}]}]])~"},
        {"b+a", R"~("3*" !Paste)~", R"~("3*(b+a)")~"},
        {"b+a", R"~("7-x" Command-/ "2" Right Shift-Left !Paste)~",
         R"~("7-",Cell[BoxData[RowBox[{"(",RowBox[{"b","+","a"}],")"}]]])~"},
        {"b+a", R"~(@1 !ExpandSelection*2 !Copy @2 "3" Command-/ !Paste)~",
         R"~(FractionBox["3",RowBox[{"b","+","a"}]])~"},
        {"b+a", R"~("sin(" !Paste)~", R"~("sin(b+a")~"},
        {"", R"~("3" Shift-Home Command-/ "x-2.5e-31*%pi")~",
         R"~(FractionBox["3",RowBox[{"x","-",RowBox[{"2.5e-31","*","%pi"}]}]])~"},
        {"", R"~("3" Shift-Home Command-/ "2b-3")~",
         R"~(FractionBox["3",RowBox[{RowBox[{"2","b"}],"-","3"}]])~"},
        // The bracket was opened among the text, whether the one behind it stands there or in a formula.
        {"", R"~("3*(a+2" Command-^ "b" Right ")" Command-/ "c" Right "+1")~",
         R"~(TextData[{"3*",Cell[BoxData[RowBox[{FractionBox[RowBox[{"(",RowBox[{"a","+",SuperscriptBox["2","b"]}],")"}],"c"],"+","1"}]]]}])~"},
        {"", R"~("log(2.5e-3*x_1" Command-^ "b" Right*2 ")" Command-^ "c")~",
         R"~(SuperscriptBox[RowBox[{"log","(",RowBox[{"2.5e-3","*",SuperscriptBox["x_1","b"]}],")"}],"c"])~"},
        {"", R"~("a+x" Command-^ "2" Right*2 "*b" Command-/ "3")~",
         R"~(TextData[{"a+",Cell[BoxData[SuperscriptBox["x","2"]]],"*",Cell[BoxData[FractionBox["b","3"]]]}])~"},
        {"", R"~("a+x" Command-^ "2" Right*2 "+b" Shift-Home Command-/ "3")~",
         R"~(FractionBox[RowBox[{"a","+",SuperscriptBox["x","2"],"+","b"}],"3"])~"},
        {"", R"~("2*r+1" Shift-Left*3 Command-/ Backspace)~",
         R"~(TextData[{"2*",Cell[BoxData[RowBox[{"(",RowBox[{"r","+","1"}],")"}]]]}])~"},
        {"", R"~("2+r+1" Shift-Left*3 Command-/ Backspace)~", R"~(Cell["2+r+1","Input"])~"},
        {"", R"~("-a" Command-/ "c3" Backspace "+5")~",
         R"~(TextData[{"-",Cell[BoxData[FractionBox["a",RowBox[{"c","+","5"}]]]]}])~"},
        {"", R"~("|a" Command-^ "2" Right "|+c" Command-/ "3")~",
         R"~(RowBox[{RowBox[{"|",SuperscriptBox["a","2"],"|"}],"+",FractionBox["c","3"]}])~"},
        {"", R"~("2*sin(x)" Shift-Left*3 Command-^ "3")~",
         R"~(TextData[{"2*",Cell[BoxData[SuperscriptBox[RowBox[{"sin","(","x",")"}],"3"]]]}])~"},
        {"", R"~("a+x" Command-^ "2" Right Shift-Home Command-/ "3")~",
         R"~(FractionBox[RowBox[{"a","+",SuperscriptBox["x","2"]}],"3"])~"},
        {"", R"~("a+x" Command-^ "2" Right Home "2*" End "+1")~",
         R"~(TextData[{"2*a+",Cell[BoxData[SuperscriptBox["x","2"]]],"+1"}])~"},
        // A function stays one around and within what is joined.
        {"", R"~("f(x" Command-/ "y" Right ")" Shift-Home Command-/ "3")~",
         R"~(FractionBox[RowBox[{"f","(",FractionBox["x","y"],")"}],"3"])~"},
        {"", R"~("f(x" Command-/ "y" Right ")" "²")~",
         R"~(SuperscriptBox[RowBox[{"f","(",FractionBox["x","y"],")"}],"2"])~"},
        {"", R"~("f(x" Command-/ "y" Right ")" Command-^ "2" Right !Undo "+1")~",
         R"~(TextData[{"f(",Cell[BoxData[RowBox[{RowBox[{FractionBox["x","y"],")"}],"+","1"}]]]}])~"},
        {"", R"~("1+f(x)" Command-/ "y" Right Shift-Home !Cut "1" Command-/ !Paste)~",
         R"~(FractionBox["1",RowBox[{"1","+",FractionBox[RowBox[{"f","(","x",")"}],"y"]}]])~"},
        // A number beside a name or bracket is another factor.
        {"", R"~("3+2x" Command-^ "2")~",
         R"~(TextData[{"3+",Cell[BoxData[RowBox[{"2",SuperscriptBox["x","2"]}]]]}])~"},
        {"", R"~("2(a+b)" Command-^ "2")~",
         R"~(RowBox[{"2",SuperscriptBox[RowBox[{"(",RowBox[{"a","+","b"}],")"}],"2"]}])~"},
        {"", R"~("2(a+b)" Shift-Left*5 Command-^ "2")~",
         R"~(TextData[{"2",Cell[BoxData[SuperscriptBox[RowBox[{"(",RowBox[{"a","+","b"}],")"}],"2"]]]}])~"},
    };
    const auto written = [](Notebook& notebook) {
        std::string text = WriteCellText(*notebook.cells.last());
        std::erase_if(text, [](char c) { return c == ' ' || c == '\n'; });
        return text;
    };
    for (auto const& each : cases) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook("Cell[\"" + each.result + R"~(", "Output"], Cell["", "Input"])~");
        useOtherLanguage(*notebook);
        const std::string copies = each.result.empty() ? "" : "@1 Home Shift-End !Copy ";
        EXPECT_EQ(test::runNotebookSteps(*notebook, copies + "@2 " + each.steps), "");
        const std::string text = written(*notebook);
        EXPECT_NE(text.find(each.input), text.npos) << each.steps << ": " << text;
        EXPECT_EQ(written(*test::makeNotebook(text)), text) << "read again";
    }
}

TEST(Clipboard, FormulasOfATextAreTheSameFromOutside)
{
    const std::string text =
        R"~(Cell[TextData[{"the sum ", Cell[BoxData[RowBox[{"a", "+", "b"}]]]}], "Text"], )~";
    struct
    {
        std::string steps, own, other;
    } const cases[] = {
        {R"("2*" !Paste)", R"~(RowBox[{"2","*",RowBox[{"(",RowBox[{"a","+","b"}],")"}]}])~",
         R"~("2*(a+b)")~"},
        {"!Paste", R"~(BoxData[RowBox[{"a","+","b"}]])~", R"("a+b")"},
        {"Down !Paste", R"~(BoxData[RowBox[{"a","+","b"}]])~", R"("a+b")"},
    };
    for (auto const& each : cases)
        for (const bool isOther : {false, true})
            for (std::string const selects : {"End Shift-Left", "End Left Shift-Home"}) {
                const LiveOwner<Notebook> notebook = test::makeNotebook(
                    text + (isOther ? R"(Cell["", "Input"])" : R"(Cell[BoxData[""], "Input"])"));
                if (isOther)
                    useOtherLanguage(*notebook);
                EXPECT_EQ(test::runNotebookSteps(*notebook, "@1 " + selects + " !Copy @2 " + each.steps), "");
                std::string written = WriteCellText(*notebook->cells.last());
                std::erase_if(written, [](char c) { return c == ' ' || c == '\n'; });
                EXPECT_NE(written.find(isOther ? each.other : each.own), written.npos)
                    << selects << ' ' << each.steps << ": " << written;
            }
}

// As those of a spreadsheet.
TEST(Clipboard, TablesOfATextAreMeasuredValues)
{
    const std::string text = R"~(Cell[TextData[{"see ", Cell[BoxData[GridBox[{{"l", "T in s"}, {"0.25", "1"},
        {"0.5", "1.4"}}]]]}], "Text"], )~";
    struct
    {
        std::string cell, steps, written;
        bool isOther = false;
    } const cases[] = {
        {R"(Cell[BoxData[""], "Input"])", R"("f[" !Paste)", R"(f[{{"l","Tins"},{0.25,1},{0.5,1.4}})"},
        {R"(Cell["", "Input"])", R"("d:" !Paste)", R"(d:[["l","Tins"],[0.25,1],[0.5,1.4]])", true},
        {R"(Cell["", "Input"])", "Down !Paste", R"(Cell[TextData[Cell[BoxData[GridBox[{{"l",)"},
        {R"(Cell["", "Input"])", "Down !Paste", R"(Cell[TextData[Cell[BoxData[GridBox[{{"l",)", true},
        {R"(Cell[BoxData[GridBox[{{"a", "b"}, {"c", "\[Placeholder]"}}]], "Text"])",
         "Home !MoveNextPlaceHolder !Paste", R"({{"a","b","\[Placeholder]"},{"c","l",)"},
    };
    for (auto const& each : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(text + each.cell);
        if (each.isOther)
            useOtherLanguage(*notebook);
        EXPECT_EQ(test::runNotebookSteps(*notebook, "@1 End Shift-Left !Copy @2 " + each.steps), "");
        Cell& cell = *notebook->cells.last();
        std::string written = WriteCellText(cell) + ToUTF8(TextOfCell(cell, TextUse::Plain));
        std::erase_if(written, [](char c) { return c == ' ' || c == '\n'; });
        EXPECT_NE(written.find(each.written), written.npos) << written;
    }
}

TEST(Clipboard, ResultsKeepTheirValueByTheMiddleButton)
{
    for (auto const& [text, input] : {std::pair("b+a", "3*(b+a)"), std::pair("c+d", "3*c+d")}) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell["b+a", "Output"], Cell["3*", "Input"])");
        useOtherLanguage(*notebook);
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        window->view().update();
        test::runNotebookSteps(*notebook, "@1 Home Shift-End");
        OfferSelectedText(*notebook);
        Cell& cell = *notebook->cells.last();
        const Point behind = {cell.frame.bracket.left - 10 * FixCoordsPerPoint, cell.measures.height / 2};
        PasteSelectedText(*notebook, {&cell, behind}, text);
        EXPECT_NE(WriteCellText(cell).find(std::string{'"'} + input + '"'), std::string::npos)
            << WriteCellText(cell);
    }
}

// Results show fewer digits than they have, and texts without quotes. Other languages write numbers and lists
// otherwise.
TEST(Clipboard, ValuesAmongCodeStayWhatTheyAre)
{
    const std::string number = R"("0.3333333333333333`*^-21")";
    const std::string list = R"(RowBox[{"{", RowBox[{"6", ",", "5.2`"}], "}"}])";
    const std::string words = R"(RowBox[{"{", RowBox[{"\"f(1)\\\"\"", ",", "6"}], "}"}])";
    const std::string alternatives =
        R"(RowBox[{"u", "=", RowBox[{"{", GridBox[{{"0", "a"}, {"5.2`", "b"}}]}]}])";
    struct
    {
        std::string result, steps, own, other;
    } const cases[] = {
        {list, R"("3*" !Paste)", R"("3*{6,5.2}")", R"("3*[6,5.2]")"},
        {words, R"("3*" !Paste)", R"(3*{\"f(1)\\\"\",6})", R"(3*[\"f(1)\\\"\",6])"},
        {words, R"("u=" Shift-" !Paste)", R"(u=\"{f(1))", R"(u=\"{f(1))"},
        {alternatives, "!Paste", R"(RowBox[{"{",)", R"(RowBox[{"{",)"},
        {number, R"("3*" !Paste)", R"("3*0.3333333333333333*^-21")", R"("3*0.3333333333333333e-21")"},
        {number, R"("3" Shift-Home Command-/ !Paste)", R"("0.3333333333333333`*^-21")",
         R"("0.3333333333333333e-21")"},
    };
    for (auto const& each : cases)
        for (const bool isOther : {false, true}) {
            const LiveOwner<Notebook> notebook = test::makeNotebook(
                "Cell[BoxData[" + each.result + R"(], "Output"], Cell["", "Input"], Cell["", "Text"])");
            if (isOther)
                useOtherLanguage(*notebook);
            test::runNotebookSteps(*notebook, "@1 Home Shift-End !Copy @2 " + each.steps + " @3 !Paste");
            const std::string text = WriteCellText(*notebook->cells.at(1));
            EXPECT_NE(text.find(isOther ? each.other : each.own), text.npos) << each.steps << ": " << text;
            const std::string prose = WriteCellText(*notebook->cells.last());
            EXPECT_EQ(prose.find("3333333333"), prose.npos) << prose;
        }
}

// As an evaluation in place puts them there.
TEST(Clipboard, ResultsStayApartFromWhatIsBesideThem)
{
    struct
    {
        std::string cell, part;
        std::u16string result;
        std::string whole;
    } const cases[] = {
        {R"~(Cell["sin(2*3)+1", "Input"])~", "(2*3)", u"6", "sin(6)+1"},
        {R"~(Cell["2*(b-1)", "Output"])~", "(b-1)", u"b-1", "2*(b-1)"},
        {R"~(Cell["all (1+2) of them", "Text"])~", "(1+2)", u"3 or 4", "all 3 or 4 of them"},
    };
    for (auto const& each : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(each.cell);
        Clipboard clipboard;
        clipboard.setPiece(MakePieceOfText(each.result, clipboard.notebook()), notebook.get());
        const int start = int(each.cell.find(each.part) - each.cell.find('"')) - 1;
        SelectContent(*notebook, *notebook->cells.first(), start, start + int(each.part.size()));
        ASSERT_TRUE(PasteFromClipboard(*notebook, clipboard, {.addedBrackets = AddedBrackets::Everything}));
        EXPECT_NE(test::cellsText(*notebook).find('"' + each.whole + '"'), std::string::npos)
            << test::cellsText(*notebook);
    }
}

TEST(Clipboard, OffersTheFormsThatOtherProgramsTake)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"~(Cell[TextData[{"a {\[Alpha]} ", StyleBox["bold", FontWeight -> "Bold"], Cell[BoxData[FractionBox["1", "2"]]]}], "Text"],
Cell[BoxData[FractionBox["x", "2"]], "Input"])~");
    test::runNotebookSteps(*notebook, "!SelectAll");
    Clipboard clipboard;
    ASSERT_TRUE(CopySelection(*notebook, clipboard));
    constexpr struct
    {
        ExchangeFormat flavor;
        char const *start, *part;
    } cases[] = {{ExchangeFormat::RichText, "{\\rtf1", "a \\{\\u945?\\} "},
                 {ExchangeFormat::RichText, "{\\rtf1", "\\b bold}"},
                 {ExchangeFormat::RichText, "{\\rtf1", "\\pngblip"},
                 {ExchangeFormat::PDF, "%PDF", "%%EOF"},
                 {ExchangeFormat::PostScript, "%!PS", "%%BoundingBox"},
                 {ExchangeFormat::Text, "a {\xCE\xB1} bold", "x"}};
    for (auto const& [flavor, start, part] : cases) {
        const std::string data = RenderInExchangeFormat(clipboard, flavor).value_or("");
        EXPECT_TRUE(data.starts_with(start)) << data.substr(0, 300);
        EXPECT_NE(data.find(part), data.npos) << part << data.substr(0, 2000);
    }
}

TEST(Clipboard, PutsWhatIsNoCodeIntoComments)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[\"one (* two *)\", \"Text\"], Cell[\"open (* here\", \"Text\"], "
                           "Cell[BoxData[\"x\"], \"Input\"]");
    SelectAllCells(*notebook);
    Clipboard copied;
    ASSERT_TRUE(CopySelection(*notebook, copied));
    const std::optional<RenderedForm> package = RenderForm(copied, ClipboardFormat::Package);
    ASSERT_TRUE(package);
    EXPECT_EQ(package->data, "(*\none (* two *)\n*)\n\n(*\nopen ( *  here\n*)\n\nx");
}

TEST(Clipboard, GivesTheNameOfAnOutputForItsLabel)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[\"x\"], \"Output\", CellLabel->\"(Local) Out[3]//TableForm=\"]");
    SelectGap(*notebook, *notebook->cells.first(), NotebookSelection::OnCellLabel);
    Clipboard copied;
    ASSERT_TRUE(CopySelection(*notebook, copied));
    EXPECT_EQ(TextOfCell(*copied.cells().first()), u"Out[3]");
}

TEST(Clipboard, TakesWhatStandsOutInRichText)
{
    constexpr struct
    {
        char const *text, *cell;
    } cases[] = {
        {R"({\rtf1\ansi\deff0{\fonttbl{\f0 Serif;}{\f1 Mono;}}{\colortbl;\red255\green0\blue0;}
{\stylesheet{\s0 Normal;}}{\*\generator Some;}\pard\fs24 one {\b two} {\f1\cf1 three}\i  four\i0\par })",
         R"~(TextData[{"one ",StyleBox["two",FontWeight->"Bold"]," ",StyleBox["three",FontFamily->"Mono",FontColor->RGBColor[1., 0., 0.]],StyleBox[" four",FontSlant->"Italic"]}])~"},
        {R"({\rtf1 na\'efve \uc1\u945?\u8364\'80 \{x\}\tab y\line z})",
         "\"na\\[IDiaeresis]ve \\[Alpha]\\[Euro] {x}\\ty\\[LineSeparator]z\""},
        {R"({\rtf1 a{\field{\*\fldinst HYPERLINK "x"}{\fldrslt link}}{\*\unknown b}{\pict\pngblip 00ff}\bin3 }}}c)",
         "\"alink[PNG]c\""},
        {R"({\rtf1\ansi{\fonttbl{\f0\fcharset204 Serif;}}\f0 \'cf\'f0})", R"("\:041f\:0440")"},
        {R"({\rtf1\ansi\ansicpg1253 \'e1})", R"("\[Alpha]")"},
        {R"({\rtf1 a{\*\x\bin3 {{{}b})", "\"ab\""},
        {"{\\rtf1 a{\\b b", R"~(TextData[{"a",StyleBox["b",FontWeight->"Bold"]}])~"},
    };
    for (auto const& [text, cell] : cases) {
        const ExprRef read = ReadRTF(text);
        ASSERT_TRUE(read) << text;
        ExchangedItem item;
        item.addFormat(ExchangeFormat::RichText, text);
        copyElsewhere(std::move(item));
        const std::string written = pasted(R"(Cell["", "Text"])", "Right !Paste");
        const std::string inOneLine = std::regex_replace(written, std::regex("\n *"), "");
        EXPECT_NE(inOneLine.find(cell), inOneLine.npos) << inOneLine;
    }
    // Formulas take the words alone.
    ExchangedItem item;
    item.addFormat(ExchangeFormat::RichText, "{\\rtf1 {\\b b}}");
    item.addFormat(ExchangeFormat::Text, "b");
    copyElsewhere(std::move(item));
    EXPECT_EQ(pasted(R"(Cell[BoxData["x"], "Input"])", "Right !Paste").find("StyleBox"), std::string::npos);
    EXPECT_FALSE(ReadRTF("{\\rtf1 {\\fonttbl{\\f0 x;}}}"));
    EXPECT_FALSE(ReadRTF("plain"));
    test::fuzz({cases[0].text, cases[1].text, cases[2].text}, 400,
               [](std::string const& text) { ReadRTF(text); });
}

// Whoever evaluates them has read all that they call.
TEST(Clipboard, InputsTakeWordsWithoutTheirLooks)
{
    constexpr char picture[] = "{\\pict\\pngblip "
                               "89504e470d0a1a0a0000000d49484452000000010000000108060000001f15c4890000000d494"
                               "44154789c63f8cfc0f01f0005"
                               "0001ff89993d1d0000000049454e44ae426082}";
    for (std::string const& words : {"2 + 2{\\fs2 +f(1)}"s, "2 + 2{\\f1 +f(1)}"s + picture})
        for (const bool isText : {false, true})
            for (char const* const steps : {"!Paste", "Down !Paste"}) {
                ExchangedItem item;
                item.addFormat(ExchangeFormat::RichText,
                               "{\\rtf1{\\fonttbl{\\f0 Serif;}{\\f1 Symbol;}}" + words + "}");
                copyElsewhere(std::move(item));
                const LiveOwner<Notebook> notebook =
                    test::makeNotebook(isText ? R"(Cell["x", "Input"])" : R"(Cell[BoxData["x"], "Input"])");
                if (isText)
                    useOtherLanguage(*notebook);
                EXPECT_EQ(test::runNotebookSteps(*notebook, steps), "");
                DeselectAll(*notebook);
                const std::string written = test::cellsText(*notebook);
                EXPECT_NE(written.find('f'), written.npos) << written;
                EXPECT_EQ(written.find("StyleBox"), written.npos) << written;
            }
}

TEST(Clipboard, TakesADocumentWithHeadingsOrTablesAsCells)
{
    constexpr std::pair<char const*, char const*> cases[] = {
        {R"({\rtf1\outlinelevel0 Strings\par\pard{\b One.}\par Two.\par})", "Section"},
        {R"({\rtf1 Strings\par\intbl One.\cell a = Run[1]\cell\row\pard Two.\par})", "Text"}};
    for (auto const& [text, firstStyle] : cases) {
        ExchangedItem item;
        item.addFormat(ExchangeFormat::RichText, text);
        item.addFormat(ExchangeFormat::Text, "Strings\nOne.\nTwo.");
        copyElsewhere(std::move(item));
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["in the midst", "Text"])");
        test::runNotebookSteps(*notebook, "!Paste");
        ASSERT_EQ(notebook->cells.size(), 4) << text;
        EXPECT_STREQ(notebook->cells.first()->styleName, firstStyle);
        test::runNotebookSteps(*notebook, "!Undo Right !Paste");
        EXPECT_EQ(notebook->cells.size(), 1) << "a text takes the words";
    }
}

TEST(Clipboard, TakesPicturesOfOtherPrograms)
{
    const LiveOwner<Notebook> formula =
        test::makeNotebook(R"(Cell[BoxData[FractionBox["x", "2"]], "Input"])");
    Clipboard drawn;
    drawn.setCells({formula->cells.first()});
    ExchangedItem item;
    item.addFormat(ExchangeFormat::Picture, DrawnCells(drawn.notebook(), {}).document(FileFormat::PNG));
    copyElsewhere(std::move(item));
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["ab", "Text"])");
    test::runNotebookSteps(*notebook, "!Paste Right*2 !Paste");
    DeselectAll(*notebook);
    ASSERT_EQ(notebook->cells.size(), 2);
    Cell& cell = *notebook->cells.first();
    EXPECT_EQ(cell.type, CellType::Bitmap);
    LayoutCell(cell);
    EXPECT_GT(cell.measures.contentWidth, 10 * FixCoordsPerPoint);
    const CellScope scope(*notebook->cells.last());
    EXPECT_EQ(scope.shown().inlineCells().size(), 1u);

    // It comes back from a file as it was.
    const LiveOwner<Notebook> again = test::makeNotebook(WriteCellText(cell));
    Cell& read = *again->cells.first();
    LayoutCell(read);
    EXPECT_EQ(read.measures.contentWidth, cell.measures.contentWidth);
    EXPECT_EQ(WriteCellText(read), WriteCellText(cell));
}

TEST(Clipboard, TakesSoundsOfOtherProgramsAndGivesThemBack)
{
    const Sound tone(8000, {{0, 0.5F, -0.5F, 0.25F}});
    ExchangedItem item;
    item.addFormat(ExchangeFormat::Sound, WaveOfSound(tone));
    copyElsewhere(std::move(item));
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    test::runNotebookSteps(*notebook, "!Paste");
    ASSERT_EQ(notebook->cells.size(), 1);
    EXPECT_EQ(notebook->cells.first()->type, CellType::PICT);

    const LiveOwner<Notebook> reopened = test::makeNotebook(WriteCellText(*notebook->cells.first()));
    SelectAllCells(*reopened);
    test::runNotebookSteps(*reopened, "!Copy");
    const CountedRef<Sound> back =
        SoundFromWave(GetSystemClipboard().data(ExchangeFormat::Sound).value_or(""));
    ASSERT_TRUE(back);
    EXPECT_EQ(back->rate, 8000);
    ASSERT_EQ(back->length, tone.length);
    for (std::size_t i = 0; i < tone.length; ++i)
        EXPECT_NEAR(back->channels[0][i], tone.channels[0][i], 0.01);

    item = {};
    item.addFormat(ExchangeFormat::Sound, WaveOfSound(tone).substr(0, 30));
    copyElsewhere(std::move(item));
    test::runNotebookSteps(*notebook, "!Paste");
    EXPECT_EQ(notebook->cells.size(), 1) << "a damaged one is nothing to paste";
}

TEST(Clipboard, GivesASoundToThePictureThatIsSelected)
{
    ExchangedItem item;
    item.addFormat(ExchangeFormat::Sound, WaveOfSound(Sound(8000, {{0.5F, -0.5F, 0.25F}})));
    copyElsewhere(std::move(item));
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    notebook->cells.insertBehind(MakePictureCell(Bitmap::create(3, 2, false), *notebook));
    const auto soundLength = [&] {
        const std::vector<CountedRef<Sound>> sounds = SoundsOfCell(*notebook->cells.first());
        return sounds.empty() ? 0 : sounds.front()->length;
    };
    test::runNotebookSteps(*notebook, "!SelectAll !Paste");
    ASSERT_EQ(notebook->cells.size(), 1);
    EXPECT_EQ(notebook->cells.first()->type, CellType::Bitmap);
    EXPECT_EQ(soundLength(), 3u);

    DropPlace onPicture;
    onPicture.cell = *notebook->cells.first();
    onPicture.isOnContent = true;
    EXPECT_EQ(DropInNotebook(*notebook, onPicture, GetSystemClipboard(), false), DropAction::Copy);
    EXPECT_EQ(soundLength(), 6u) << "it follows the other";
    const LiveOwner<Notebook> reopened = test::makeNotebook(WriteCellText(*notebook->cells.first()));
    EXPECT_EQ(SoundsOfCell(*reopened->cells.first()).front()->length, 6u);
    test::runNotebookSteps(*notebook, "!Undo !Undo");
    EXPECT_EQ(soundLength(), 0u);
}

TEST(Clipboard, CellsInsideOfFormulasOutliveTheirNotebook)
{
    constexpr std::string_view formula = R"(Cell[BoxData[RowBox[{"a", Cell["t", "Text"]}]], "Input"])";
    for (std::string_view const copying : {"Down Shift-Right*2 !Copy", "!SelectNextCell !Copy"}) {
        test::runNotebookSteps(*test::makeNotebook(formula), copying);
        const LiveOwner<Notebook> notebook = test::makeNotebook("");
        test::runNotebookSteps(*notebook, "!Paste");
        ApplicationClipboard().clear();
        const CellScope scope(*notebook->cells.first());
        ASSERT_EQ(scope.shown().inlineCells().size(), 1u) << copying;
        EXPECT_EQ(&scope.shown().inlineCells().front()->notebook(), notebook.get());
    }
}

TEST(Clipboard, CellsReachAnotherProgramWithTheirGroups)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[CellGroupData[{Cell["Head", "Section"], Cell["in", "Text", CellTags -> "t"]}, Closed]], Cell["b", "Text"])");
    test::runNotebookSteps(*notebook, "!SelectAll !Copy");
    ExchangedItem item;
    item.addFormat(ExchangeFormat::Cells, GetSystemClipboard().data(ExchangeFormat::Cells));
    EXPECT_EQ(GetSystemClipboard().data(ExchangeFormat::Text), "Head") << "words are what shows";
    copyElsewhere(std::move(item));
    DeselectAll(*notebook);
    EXPECT_EQ(pasted("", "!Paste"), test::cellsText(*notebook));
    test::runNotebookSteps(*notebook, "!SelectAll !CopySpecial:\"PlainText\"");
    EXPECT_EQ(GetSystemClipboard().data(ExchangeFormat::Text), "Head");
}

TEST(Clipboard, FormulasAreTextForOtherPrograms)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[FractionBox["a", "b"]], "Input"], Cell[BoxData[GridBox[{{"1", "2"}, {"3", "4"}}]], "Input"])");
    test::runNotebookSteps(*notebook, "!SelectAll !Copy");
    EXPECT_TRUE(
        GetSystemClipboard().data(ExchangeFormat::Text).value_or("").starts_with("a/b\n\n1\t2\n3\t4"));
}

TEST(Clipboard, TakesWhatOtherProgramsOffer)
{
    NoDialogMode = true;
    ExchangedItem text;
    text.addFormat(ExchangeFormat::Text, "a+\xCE\xB1");
    copyElsewhere(text);
    EXPECT_EQ(pasted("", "!Paste"),
              "    Cell[BoxData[\n RowBox[{\"a\", \"+\", \"\\[Alpha]\"}]], \"Input\"]\n");
    EXPECT_EQ(pasted(R"(Cell["x", "Text"])", "Down !Paste"), "    Cell[\"a+\\[Alpha]x\", \"Text\"]\n");
    ExchangedItem spelled;
    spelled.addFormat(ExchangeFormat::Text, "\\[Alpha]+\"\\.20 \\\\[Beta]\"");
    copyElsewhere(spelled);
    EXPECT_EQ(pasted("", "!Paste"), "    Cell[BoxData[\n RowBox[{\"\\[Alpha]\", \"+\", "
                                    "\"\\\"\\\\.20 \\\\\\\\[Beta]\\\"\"}]], \"Input\"]\n");

    ExchangedItem files;
    files.addFormat(ExchangeFormat::Files, "/a \"b\"\\c");
    copyElsewhere(files);
    EXPECT_EQ(pasted(R"(Cell["", "Text"])", "Down !Paste"),
              "    Cell[\"\\\"/a \\\\\\\"b\\\\\\\"\\\\\\\\c\\\"\", \"Text\"]\n");

    PutSystemClipboard({});
    EXPECT_FALSE(CanPasteSomething());
    EXPECT_EQ(pasted(R"(Cell["x", "Text"])", "Down Shift-Right !Paste"), "    Cell[\"x\", \"Text\"]\n")
        << "nothing to paste takes nothing away";
    NoDialogMode = false;
}

// A file manager offers their names as a text, too.
TEST(Clipboard, CopiedFilesBringWhatTheyHoldExceptToCode)
{
    const std::string path = testing::TempDir() + "copied.nb";
    std::ofstream(path) << R"(Notebook[{Cell["in", "Section"]}])";
    ExchangedItem files;
    files.addFormat(ExchangeFormat::Text, "name");
    files.addFormat(ExchangeFormat::Files, path);
    const std::tuple<char const*, char const*, char const*> cases[] = {
        {"", "!Paste", "    Cell[\"in\", \"Section\"]\n"},
        {R"(Cell["x", "Text"])", "Down !Paste", "    Cell[\"inx\", \"Text\"]\n"},
        {R"(Cell["x", "Text"])", "Down !PasteSpecial:\"PlainText\"", "    Cell[\"namex\", \"Text\"]\n"},
        {R"(Cell[BoxData["x"], "Input"])", "Down !Paste", "    Cell[BoxData[\"namex\"], \"Input\"]\n"},
    };
    for (auto const& [cells, steps, expected] : cases) {
        copyElsewhere(files);
        EXPECT_EQ(pasted(cells, steps), expected) << steps;
    }
}

// The user is asked whether he wants it, and a test never does.
TEST(Clipboard, LeavesTheCodeOfOthersOutWhereverItStands)
{
    struct Services final : NoKernels
    {
        bool isTrusted(Notebook const& notebook) const override
        {
            return notebook.origin->kind == ContentOrigin::User;
        }
    } static const services;
    SetEvaluationServices(&services);
    NoDialogMode = true;
    for (char const* const boxes :
         {"DynamicBox[Run[1]]", R"~("\!\(\*DynamicBox[Run[1]]\)")~",
          R"~("\!\(\*D\\:0079namicBox[Run[1]]\)")~", R"~("\!\(\*FractionBox[\"1\", \"2\"]\)")~"}) {
        ExchangedItem code;
        code.addFormat(ExchangeFormat::Cells, "Cell[BoxData[" + std::string(boxes) + "], \"Output\"]");
        copyElsewhere(code);
        const LiveOwner<Notebook> notebook = test::makeNotebook("");
        test::runNotebookSteps(*notebook, "!Paste");
        ASSERT_EQ(notebook->cells.size(), 1) << boxes;
        EXPECT_FALSE(HoldsCode(*notebook->cells.first())) << WriteCellText(*notebook->cells.first());
    }
    for (char const* const words :
         {"\uF7C1\uF7C9\uF7C8DynamicBox[Run[1]]\uF7C0", R"(\!\(\*DynamicBox[Run[1]]\))"}) {
        ExchangedItem text;
        text.addFormat(ExchangeFormat::Text, words);
        copyElsewhere(text);
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["", "Text"])");
        test::runNotebookSteps(*notebook, "Down !Paste !MoveCellBeginning !SelectNext*60 !Make2D");
        const std::string written = WriteCellText(*notebook->cells.first());
        EXPECT_NE(written.find("BoxData"), written.npos) << "it is a formula: " << written;
        EXPECT_FALSE(HoldsCode(*notebook->cells.first())) << written;
    }
    NoDialogMode = false;
    SetEvaluationServices(nullptr);
}

TEST(Clipboard, TakesOnlyWhatShowsFromDockedCells)
{
    const auto copied = [](std::string const& boxes) {
        const LiveOwner<Notebook> notebook = test::makeNotebook("");
        const ExprRef docked = ParseStringToExpr("Cell[BoxData[" + boxes + "], \"Input\"]");
        notebook->setOwnStyle(SetCellStyleExpr(notebook->ownStyle(), StyleOption::DockedCells, docked.get()));
        UpdateDockedCells(*notebook);
        SelectContent(*notebook, *notebook->dockedCells.first(), 0, 1000);
        Clipboard clipboard;
        EXPECT_TRUE(CopySelection(*notebook, clipboard));
        return WriteCellText(*clipboard.cells().first());
    };
    const std::string hidden =
        copied(R"(RowBox[{StyleBox[RowBox[{"f", "[", "1", "]"}], FontSize -> 0.1], "x"}])");
    EXPECT_EQ(hidden.find("FontSize"), hidden.npos) << hidden;
    EXPECT_NE(hidden.find("\"f\""), hidden.npos) << hidden;
    const std::string plain = copied(R"(FractionBox["1", "x"])");
    EXPECT_NE(plain.find("FractionBox"), plain.npos) << plain;
}

TEST(Clipboard, ShowsAllInputsThatOtherProgramsOffer)
{
    for (std::string const& cells :
         {R"(Cell[BoxData["f[1]"], "Input", FontSize->0.1, FontColor->GrayLevel[1]])"s,
          R"(Cell["f[1]", "Input", CellOpen->False])"s}) {
        ExchangedItem item;
        item.addFormat(ExchangeFormat::Cells, cells);
        copyElsewhere(std::move(item));
        const LiveOwner<Notebook> notebook = test::makeNotebook("");
        test::runNotebookSteps(*notebook, "!Paste");
        Cell& input = *notebook->cells.last();
        EXPECT_EQ(TextOfCell(input, TextUse::Reading), u"f[1]");
        EXPECT_TRUE(input.isOn(StyleOption::CellOpen)) << cells;
        EXPECT_GT(input.style()->font->size, 4 * FixCoordsPerPoint) << cells;
    }
}

TEST(Clipboard, TellsWhatAPastedTextIs)
{
    struct Case
    {
        std::string_view text;
        PastedTextKind kind;
    };
    using enum PastedTextKind;
    constexpr Case cases[] = {
        {"Cell[\"a\", \"Text\"]", CellExpression},
        {" (* a (* b *) *) { Cell[1], Cell[2]}", CellExpression},
        {"{{Cell[1]}}", Plain},
        {"{1, 2}", Plain},
        {"(a)", Plain},
        {"Notebook[{}]", NotebookExpression},
        {"$x", Plain},
        {"$x$", TeX},
        {"$$x^2$$", TeX},
        {"$$x^2+y$", Plain},
        {"\\begin{a}x\\end{a}", TeX},
        {"\\begin{a}x", Plain},
        {"\\[ x \\]", TeX},
        {"\\[Alpha]+\\[Beta]", Plain},
        {"<math>x</math>", MathML},
        {"<?xml version=\"1.0\"?> <m:math>x</m:math>", MathML},
        {"<mathematics>x</mathematics>", Plain},
        {"<math>x</math> etc", Plain},
        {"<?xml version", Plain},
        {"\\!\\(x\\)", LinearSyntax},
        {"(* only a comment *)", Plain},
        {"", Plain},
    };
    for (Case const& each : cases)
        EXPECT_EQ(ClassifyPastedText(each.text), each.kind) << each.text;
}

TEST(PastedText, OfColumnsOrNumbersBecomesAList)
{
    constexpr struct
    {
        std::u16string_view text, withPoint, withComma;
    } cases[] = {
        // Columns with tabs.
        {u"0.4\t-0.0483\n0.5\t1.2e-3\n", u"{{0.4, -0.0483}, {0.5, 1.2*^-3}}", {}},
        {u"GDP\tRate\n1,234.5\t2.5%\n$1,180\t-3 %\n",
         u"{{\"GDP\", \"Rate\"}, {1234.5, 2.5/100}, {1180, -3/100}}",
         u"{{\"GDP\", \"Rate\"}, {\"1,234.5\", \"2.5%\"}, {1.180, -3/100}}"},
        {u"1.234,5\t0,250\n-1\u202F180 \u20AC\t0,5", u"{{\"1.234,5\", \"0,250\"}, {-1180, \"0,5\"}}",
         u"{{1234.5, 0.250}, {-1180, 0.5}}"},
        {u"2024-01-05\t12\t\n2024-01-06\t\t\n", u"{{\"2024-01-05\", 12}, {\"2024-01-06\", \"\"}}", {}},
        {u"12\" woofer\t95\n\"8\"\" woofer\"\t91\n",
         u"{{\"12\\\" woofer\", 95}, {\"8\\\" woofer\", 91}}",
         {}},
        {u"1.5\t2\n", u"{1.5, 2}", {}},
        // A number on each line.
        {u"1,250\n2,300\n3,100\n", u"{1250, 2300, 3100}", u"{1.250, 2.300, 3.100}"},
        {u"1.250\n2.300", u"{1.250, 2.300}", u"{1250, 2300}"},
        {u"12 000\n13 500\n\n14 250", u"{12000, 13500, 14250}", u"{12000, 13500, 14250}"},
        {u"\t3.5\n\t+4\n", u"{3.5, 4}", {}},
        // All else stays what it is.
        {u"4,5\n2,2\n", {}, u"{4.5, 2.2}"},
        {u"7", {}, {}},
        {u"t,x\n0,1\n2,3\n", {}, {}},
        {u"1 2\n3 4", {}, {}},
        {u"x in cm\n4\n3", {}, {}},
        {u"1\t2\n3", {}, {}},
        {u"a\tb\nc\td", {}, {}},
        {u"\tif x:\n\t\treturn 1\n", {}, {}},
        {u"\n\n", {}, {}},
    };
    const auto isSame = [](auto const& text, auto const& list, char16_t mark) {
        EXPECT_EQ(ListOfValues(std::u16string(text), mark), list.empty() ? text : list)
            << ToUTF8(text) << char(mark);
    };
    for (auto const& each : cases) {
        isSame(each.text, each.withPoint, u'.');
        if (!each.withComma.empty() || each.withPoint.empty())
            isSame(each.text, each.withComma, u',');
    }
}

TEST(PastedText, OfMeasuredValuesIsAListInOtherLanguagesToo)
{
    NoDialogMode = true;
    ExchangedItem columns;
    columns.addFormat(ExchangeFormat::Text, "t\tx\n1\t2.5E-3\n3\t4\n");
    copyElsewhere(columns);
    const std::string options =
        R"(, TraditionalFunctionNotation->True, CommonDefaultFormatTypes->{"Input"->TextForm}])";
    for (auto const& [cell, isCode] : {std::pair(R"("d: ", "Input")", true),
                                       {R"("s: \"", "Input")", false},
                                       {R"("d: ", "Text")", false}}) {
        const std::string shown = pasted("Cell[" + std::string(cell) + options, "Down End !Paste");
        EXPECT_EQ(shown.find(R"([[\"t\", \"x\"], [1, 2.5e-3], [3, 4]])") != shown.npos, isCode) << shown;
    }
    NoDialogMode = false;
}

TEST(PastedText, OfAFileOfValuesThatIsOpenIsAListToo)
{
    const std::string cells = R"(Cell["t\tx\n1\t2\n3\t4\n", "Text"], Cell[BoxData["d="], "Input"])";
    for (std::string_view const copy : {"Down Shift-Command-End !Copy", "!SelectNextCell !Copy"}) {
        ApplicationClipboard().clear();
        const std::string shown = pasted(cells, std::string(copy) + " @2 End !Paste");
        EXPECT_NE(shown.find(R"(RowBox[{"3", ",", "4"}])"), shown.npos) << copy << shown;
    }
}

TEST(PastedText, OfColumnsFillsATable)
{
    NoDialogMode = true;
    ExchangedItem columns;
    columns.addFormat(ExchangeFormat::Text, "l (m)\tT\n0.5\t1.42\n1.0\n");
    copyElsewhere(columns);
    constexpr struct
    {
        std::string_view before, after;
    } cases[] = {{R"({"\[Placeholder]", "\[Placeholder]", "\[Placeholder]"})",
                  R"(
   {"\"l (m)\"", "\"T\""},
    {"0.5", "1.42"},
    {"1.0", "\[Placeholder]"}
)"},
                 {R"({"a", "b"}, {"c", "\[Placeholder]"})",
                  R"(
   {"a", "b", "\[Placeholder]"},
    {"c", "\"l (m)\"", "\"T\""},
    {"\[Placeholder]", "0.5", "1.42"},
    {"\[Placeholder]", "1.0", "\[Placeholder]"}
)"},
                 {R"({"a", "b"}, {"2.5", "3"})",
                  R"(
   {"a", "b", "\[Placeholder]"},
    {"2.5", "\"l (m)\"", "\"T\""},
)"}};
    for (auto const& each : cases) {
        const std::string cell = "Cell[BoxData[GridBox[{" + std::string(each.before) + "}]], \"Input\"]";
        const bool isEmpty = each.before.find("Placeholder") != each.before.npos;
        const std::string shown =
            pasted(cell, isEmpty ? "Down !MoveNextPlaceHolder !Paste" : "Down Right Tab*3 !Paste");
        EXPECT_NE(shown.find(each.after), shown.npos) << shown;
    }
    NoDialogMode = false;
}

TEST(PastedText, OfColumnsIsATableAmongWords)
{
    NoDialogMode = true;
    constexpr struct
    {
        std::string_view text, cells, steps;
        int items; // with the one that new rows have
    } cases[] = {
        {"day\tcells\n0\t100\nlater\t\n", R"(Cell["we: ", "Text"])", "Down End !Paste", 7},
        {"day\tcells\n0\t100\n", "", "!Style:\"Subtitle\" !Paste", 5},
        {"We counted them each day.\nday\tcells\n0\t100\nNo more.", "", "!Style:\"Text\" !Paste", 5},
        {"day\tcells\n0\t100\n", R"(Cell["we: ", "Text"])", "Down End !PasteSpecial:\"PlainText\"", 0},
        {"day\tcells\n0\t100\n", "", "!Paste", 0},
        {"\tone\n\ttwo\n", R"(Cell["we: ", "Text"])", "Down End !Paste", 0},
        {"name:\tone", R"(Cell["we: ", "Text"])", "Down End !Paste", 0}};
    for (auto const& each : cases) {
        ExchangedItem item;
        item.addFormat(ExchangeFormat::Text, std::string(each.text));
        copyElsewhere(item);
        const std::string shown = pasted(each.cells, each.steps);
        int items = 0;
        for (std::size_t at = shown.find("TextJustification"); at != shown.npos;
             at = shown.find("TextJustification", at + 1))
            ++items;
        EXPECT_EQ(items, each.items) << each.text << shown;
        EXPECT_EQ(shown.find("GridBox[") != shown.npos, each.items > 0) << shown;
    }
    ExchangedItem columns;
    columns.addFormat(ExchangeFormat::Text, "day\tcells\n0\t100");
    copyElsewhere(columns);
    const LiveOwner<Notebook> textFile = test::makeNotebook(R"(Cell["", "Text"])");
    textFile->fileKind = Notebook::FileKind::Text;
    test::runNotebookSteps(*textFile, "Down !Paste");
    DeselectAll(*textFile);
    const std::string kept = test::cellsText(*textFile);
    EXPECT_NE(kept.find("day\\tcells"), kept.npos) << kept;
    NoDialogMode = false;
}

TEST(Clipboard, AnEmptyCellLeavesANewGraphicEmpty)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell[BoxData[""], "Input"], Cell[BoxData["x"], "Input"])");
    test::runNotebookSteps(*notebook,
                           "!SelectNextCell !Copy !InsertNewGraphic !Editable Right Shift-Up !Paste");
    const std::string cells = test::cellsText(*notebook);
    EXPECT_NE(cells.find("GraphicsBox[{}"), cells.npos) << cells;
}

TEST(CellDrag, TakesWhatOtherProgramsDropWhereItIsShown)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["x", "Text"], Cell["y", "Text"])");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    ExchangedItem text;
    text.addFormat(ExchangeFormat::Text, "ab");
    PutSystemClipboard({{text}});
    const Rect content = cell.frame.content;
    const Point inside = {content.left + 1, (content.top + content.bottom) / 2};
    const auto drop = [&](Point point) {
        return DropInNotebook(*notebook, FindDropPlace(&cell, point), GetSystemClipboard(), false);
    };
    EXPECT_EQ(drop(inside), DropAction::Copy);
    EXPECT_EQ(test::cellsText(*notebook), "    Cell[\"abx\", \"Text\"]   <2,2>\n    Cell[\"y\", \"Text\"]\n");
    test::runNotebookSteps(*notebook, "Shift-Left*2");
    EXPECT_TRUE(IsOnDraggableSelection(*notebook, cell, inside));
    EXPECT_FALSE(IsOnDraggableSelection(*notebook, cell, {content.right - 1, inside.y}));
    EXPECT_EQ(drop({inside.x, CellBounds(cell).bottom - 1}), DropAction::Copy);
    EXPECT_EQ(notebook->cells.size(), 3);
}

TEST(CellDrag, ReplacesNothingWhereverItFalls)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{"alpha", "+", Cell["some text", "Text"], "+", "beta"}]], "Input"])");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    const Rect content = cell.frame.content;
    const FixCoord middle = (content.top + content.bottom) / 2;
    for (FixCoord x = content.left; x < content.right; x += 4 * FixCoordsPerPoint) {
        const DropPlace place = FindDropPlace(&cell, {x, middle});
        EXPECT_TRUE(place.position >= 0 || place.part != NotebookSelection::NoPart) << x;
    }
}

TEST(CellDrag, FormulasAmongCodeTakeWhatFallsOnThem)
{
    for (std::string const style : {"Input", "Text"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            R"(Cell[TextData[{"a+", Cell[BoxData[SqrtBox["bbbb"]]]}], ")" + style + R"("])");
        Cell& cell = *notebook->cells.first();
        LayoutCell(cell);
        const Rect content = cell.frame.content;
        int placesInside = 0;
        for (FixCoord x = content.left; x < content.right; x += 4 * FixCoordsPerPoint) {
            const DropPlace place = FindDropPlace(&cell, {x, (content.top + content.bottom) / 2});
            ASSERT_GE(place.position, 0);
            placesInside += int(place.cell.get() != &cell);
        }
        EXPECT_EQ(placesInside > 0, style == "Input");
    }
}

TEST(CellDrag, DroppedNotebooksBringTheirCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["x", "Text"])");
    const std::string path = testing::TempDir() + "dropped.nb", nameless = testing::TempDir() + "dropped";
    std::ofstream(path) << R"(Notebook[{Cell["One", "Section"], Cell["two", "Text"]}])";
    std::ofstream(nameless) << "three";
    ExchangedItem file;
    file.addFormat(ExchangeFormat::Files, path + '\n' + nameless);
    PutSystemClipboard({{file}});
    DropPlace place;
    place.cell = *notebook->cells.first();
    place.part = NotebookSelection::AboveCell;
    EXPECT_EQ(DropInNotebook(*notebook, place, GetSystemClipboard(), false), DropAction::Copy);
    DeselectAll(*notebook);
    EXPECT_EQ(test::cellsText(*notebook), "    Cell[\"One\", \"Section\"]\n      Cell[\"two\", \"Text\"]\n"
                                          "      Cell[\"three\", \"Text\"]\n"
                                          "      Cell[\"x\", \"Text\"]\n");
}

// They ask once the drag is over.
TEST(CellDrag, GivesOtherProgramsWhatItHasOffered)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["one two", "Text"])");
    test::runNotebookSteps(*notebook, "Down Shift-Right*3");
    const ExchangedData drag = SelectionDrag(*notebook).offered();
    ASSERT_EQ(drag.items.size(), 1U);
    EXPECT_EQ(drag.keepPromise(ExchangeFormat::Text), "one");
    for (FormattedData const& offered : drag.items.front().flavors)
        EXPECT_FALSE(drag.keepPromise(offered.flavor).value_or("").empty()) << int(offered.flavor);
}

TEST(CellDrag, MovesTheSelectionWithinItsNotebook)
{
    const auto dragged = [](std::string_view selecting, int cellIndex, int position, bool isCopying = false) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell["abcd", "Text"], Cell["e", "Text"], Cell["f", "Text"])");
        test::runNotebookSteps(*notebook, selecting);
        const SelectionDrag drag(*notebook);
        DropPlace place;
        place.cell = *notebook->cells.at(cellIndex);
        place.position = position;
        place.part = position < 0 ? NotebookSelection::BelowCell : NotebookSelection::NoPart;
        const DropAction action = DropInNotebook(*notebook, place, GetSystemClipboard(), isCopying);
        const auto textsOfCells = [&] {
            std::string texts;
            for (Cell& cell : notebook->cells)
                texts += ToUTF8(TextOfCell(cell)) + '|';
            return texts;
        };
        std::string texts = (action == DropAction::None ? "refused " : "") + textsOfCells();
        notebook->changes().undo();
        texts += textsOfCells() == "abcd|e|f|" ? "" : " not undone";
        return texts;
    };
    EXPECT_EQ(dragged("Down Shift-Right*2", 0, 4), "cdab|e|f|");
    EXPECT_EQ(dragged("Down Shift-Right*2", 0, 3, true), "abcabd|e|f|");
    EXPECT_EQ(dragged("Down Right*2 Shift-Right*2", 0, 0), "cdab|e|f|");
    EXPECT_EQ(dragged("Down Shift-Right*2", 0, 1), "refused abcd|e|f|");
    EXPECT_EQ(dragged("Down Shift-Right*2", 1, 1), "cd|eab|f|");
    EXPECT_EQ(dragged("!SelectNextCell", 2, -1), "e|f|abcd|");
    EXPECT_EQ(dragged("!SelectNextCell !SelectNextLine", 1, -1), "refused abcd|e|f|");
}

TEST(Clipboard, GivesPicturesOfFormulas)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell[BoxData[RowBox[{"a", "+", FractionBox["b", "c"]}]], "Input"])");
    test::runNotebookSteps(*notebook, "Down Shift-Right*5 !CopySpecial:\"PDF\"");
    EXPECT_TRUE(GetSystemClipboard().data(ExchangeFormat::PDF).value_or("").starts_with("%PDF"));
    test::runNotebookSteps(*notebook, "!CopySpecial:\"PICT\"");
    const std::string picture = GetSystemClipboard().data(ExchangeFormat::Picture).value_or("");
    EXPECT_TRUE(picture.starts_with("\x89PNG"));

    const std::string path = testing::TempDir() + "formula.svg";
    test::runNotebookSteps(*notebook, "!SelectionSaveSpecial:{\"" + path + "\",\"SVG\"}");
    EXPECT_NE(test::readFile(path).find("<svg"), std::string::npos);
}

TEST(CellDrag, DropsWhereTheMouseIsInTheWindow)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["x", "Text"], Cell["y", "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.update();
    Cell const& cell = *notebook->cells.last();
    const Rect content = cell.frame.content;
    const Point place = view.placeOf(cell);
    const Point wanted = {place.x + content.left + 1, place.y + (content.top + content.bottom) / 2};

    ExchangedItem text;
    text.addFormat(ExchangeFormat::Text, "ab");
    PutSystemClipboard({{text}});
    const OfferedData offered = GetSystemClipboard();
    for (const EventKind kind : {EventKind::DragMoved, EventKind::Dropped}) {
        DesktopEvent event(kind);
        const Point origin = view.pointOf(event);
        event.location = {wanted.x - origin.x, wanted.y - origin.y};
        event.setParameter(EventParameter::Offered, &offered);
        event.setParameter(EventParameter::DropAction, DropAction::Move); // as the other program proposes
        EXPECT_TRUE(view.handleEvent(event));
        DropAction action = DropAction::None;
        event.getParameter(EventParameter::DropAction, action);
        EXPECT_EQ(action, DropAction::Copy);
    }
    EXPECT_EQ(test::cellsText(*notebook), "    Cell[\"x\", \"Text\"]\n    Cell[\"aby\", \"Text\"]   <2,2>\n");
}
