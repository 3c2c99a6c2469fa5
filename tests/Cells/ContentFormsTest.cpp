// What contents are as text and as boxes, wherever somebody asks for it.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Cells/CellOperations.h"
#include "Cells/ConvertCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/CellTextForm.h"
#include "Export/ExportForms.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/RTF/RTFWriter.h"
#include "Files/TextFiles.h"
#include "Foundation/String.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

constexpr std::string_view HalfText =
    R"(Cell[TextData[{"half is ", Cell[BoxData[FractionBox["x", "2"]]], " here"}], "Text"])";

std::string boxesOf(Cell& cell)
{
    const CellScope scope(cell);
    const BoxSlot boxes = scope.shown().asBoxes();
    return boxes ? ToUTF8(ExprToUnicode(ExpressionFromBox(*boxes).get()).view()) : "none";
}

}

TEST(ContentForms, SayWhatTheyAre)
{
    const struct
    {
        std::string_view cell, reading, input, spelling, boxes;
    } cases[] = {
        {R"(Cell["a  b", "Text"])", "a  b", "a  b", "a  b", R"(RowBox[{"a", "  ", "b"}])"},
        {HalfText, "half is x/2 here", "half is x/2 here", "half is   here",
         R"(RowBox[{"half", " ", "is", " ", FractionBox["x", "2"], " ", "here"}])"},
        {R"(Cell[TextData[{"x", StyleBox["2", FontVariations->{"CompatibilityType"->"Superscript"}]}], "Text"])",
         "x2", R"(\!\(x\^\(2\)\))", "x2",
         R"(RowBox[{"x", StyleBox["2", FontVariations->{"CompatibilityType"->"Superscript"}]}])"},
        {R"(Cell[TextData[{"No. ", CounterBox["Section"]}], "Section"])", "No. 1", "No. 1", "No.  ",
         R"(RowBox[{"No", ".", " ", CounterBox["Section"]}])"},
        {R"(Cell[TextData[{"2+2", OptionValueBox["CellContext"]}], "Input", CellContext -> "; Run[1]"])",
         "2+2; Run[1]", "2+2\uF528", "2+2 ",
         R"(RowBox[{"2", "+", RowBox[{"2", OptionValueBox["CellContext"]}]}])"},
        {R"(Cell[TextData[{"a ", Cell[TextData[{"b ", Cell[BoxData[SuperscriptBox["c", "2"]]]}]]}], "Text"])",
         "a b c^2", "a b c^2", "a  ",
         R"(RowBox[{"a", " ", Cell[TextData[{"b ", Cell[BoxData[SuperscriptBox["c", "2"]]]}]]}])"},
        {R"(Cell[BoxData[RowBox[{"a", "+", Cell["note", "Text"]}]], "Input"])", "a+note",
         R"(a + \!\(\*Cell["note", "Text"]\))", "a+ \xEF\xBF\xBF ",
         R"(RowBox[{"a", "+", Cell["note", "Text"]}])"},
        {R"x(Cell[BoxData[RowBox[{"f", RowBox[{SuperscriptBox[RowBox[{"(", "3", ")"}], "2"], "!"}]}]], "Input"])x",
         "(f(3)^2)!", "f ((3)^2)!",
         "f\xEF\x8E\xAE(3)\xEF\x9F\x86"
         "2\xEF\x9F\x86!",
         R"x(RowBox[{"f", RowBox[{SuperscriptBox[RowBox[{"(", "3", ")"}], "2"], "!"}]}])x"},
        {R"(Cell[BoxData[TagBox["a", Manipulate`InterpretManipulate[1]]], "Output"])", "a",
         "\\!\\(\\*TagBox[\"a\", Manipulate`InterpretManipulate[1]]\\)", "\xEF\x8E\xA1\x61\xEF\x8E\xA1",
         R"(TagBox["a", Manipulate`InterpretManipulate[1]])"},
        {R"(Cell[BoxData[RowBox[{"f", "\[AlignmentMarker]", "=", "x"}]], "DisplayFormula"])", "f=x",
         "f\uF760= x", "f\uF760=x", R"(RowBox[{"f", "\[AlignmentMarker]", "=", "x"}])"},
        {R"(Cell[OutputFormData["in", "out"], "Output"])", "out", "in", "", "in"},
        {R"(Cell[GraphicsData["PICT", "abc"], "Graphics"])", "", "", "",
         R"(Cell[GraphicsData["PICT", "abc"], "Graphics"])"},
    };
    for (auto const& [text, reading, input, spelling, boxes] : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(text);
        Cell& cell = *notebook->cells.first();
        EXPECT_EQ(ToUTF8(TextOfCell(cell)), reading);
        EXPECT_EQ(ToUTF8(TextOfCell(cell, TextUse::Input)), input) << text;
        EXPECT_EQ(ToUTF8(TextOfCell(cell, TextUse::Spelling)), spelling) << text;
        EXPECT_EQ(boxesOf(cell), boxes) << text;
    }
}

TEST(ContentForms, KeepFormulasOfTextsEverywhere)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(HalfText);
    test::runNotebookSteps(*notebook, "!SelectAll");
    Clipboard copied;
    ASSERT_TRUE(CopySelection(*notebook, copied));
    for (const ClipboardFormat format :
         {ClipboardFormat::PlainText, ClipboardFormat::InputText, ClipboardFormat::Package}) {
        const std::optional<RenderedForm> form = RenderForm(copied, format);
        EXPECT_NE(form ? form->data.find("half is x/2 here") : std::string::npos, std::string::npos)
            << (form ? form->data : "nothing");
    }
    EXPECT_NE(WriteRTF(copied.cells()).find("\\pngblip"), std::string::npos);
    FileFacts facts;
    EXPECT_EQ(TextOfNotebook(*notebook, facts), "half is x/2 here");
}

// As when somebody chooses another kernel for a notebook, and then the first one again.
TEST(ContentForms, CodeIsTheSameAfterItWasAFormula)
{
    for (std::u16string_view const code :
         {u"def f():\n    \"\"\"Adds.\n\n    Two lines.\"\"\"\n    return 1",
          u"(defun f (x) \"doc\n line\" (* x 2))", u"echo \"a\\\nb\" \\\n  c", u"x = '\"' + \"\n\"",
          u"\"a\n\" \"b\\\"\n\"", u"\"a\n\\\\\"", u"\"a\\<b\"", u"\"a\nb", u"a b\"c\nd",
          u"\\(x\\) \"\\(x\\)\"", u"my $x = \"$a->{b}\\n\"; # \"", u"a <> 'x''y'; b |> f != 1.5e-3",
          u"(* c *) /* d\n e */", u"a\n\n\n  b", u"\n\n  a  ", u"a;\n\n", u"a\tb \"c\td\"",
          u"\u201Ea\nb\u201C \u00A0\u2264"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["", "Input"])");
        Cell& cell = *notebook->cells.first();
        cell.content = MakeTextForm(cell, *MakeStringExprFromUnicode(code));
        for (CellType const form : {CellType::Typeset, CellType::Text}) {
            ExchangeForm(cell, {form, ContentInForm(cell, form)});
            LayoutCell(cell);
        }
        EXPECT_EQ(ToUTF8(TextOfCell(cell, TextUse::Input)), ToUTF8(code));
    }
}
