// Programs as cells, and back.
#include "Cells/CellOperations.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/NotebookText.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/KnownFile.h"
#include "Files/Packages/ReadPackage.h"
#include "Files/Packages/WritePackage.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

class Packages : public testing::Test
{
protected:
    void SetUp() override { NoDialogMode = true; }
    LiveOwner<Notebook> open(std::string const& text)
    {
        LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        EXPECT_TRUE(ReadNotebookFile(*notebook, folder.write("a.q", text)));
        SelectNotebookStart(*notebook);
        return notebook;
    }
    std::string saved(Notebook& notebook)
    {
        EXPECT_TRUE(SaveNotebook(notebook));
        return test::readFile(folder / "a.q");
    }

    test::TemporaryDirectory folder;
};

// "Section[Title] Code[f = 1]"
std::string cellsOf(Notebook& notebook)
{
    std::string cells;
    for (Cell& cell : notebook.cells) {
        std::string text = ToUTF8(TextOfCell(cell, TextUse::Package));
        if (cell.isOn(StyleOption::InitializationCell)) // blank lines around code say nothing
            text = text.substr(std::min(text.find_first_not_of('\n'), text.size()));
        if (!text.empty() || !cell.isOn(StyleOption::InitializationCell))
            cells += (cells.empty() ? "" : " ") + std::string(cell.styleName) + "[" + text + "]";
    }
    return cells;
}

// Without a file; where all is new, nothing is copied.
std::string writtenAgain(std::string const& text, bool isNew)
{
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->fileKind = Notebook::FileKind::Package;
    FileFacts facts;
    ReadPackageFile(*notebook, text, facts);
    for (Cell& cell : notebook->cells)
        if (isNew) {
            TextOfCell(cell);
            cell.stored = {};
        }
    const auto file = CountedRef<NotebookFile>::make(text, facts);
    return PackageWriter(*notebook, file.get()).write();
}

std::string partsOf(std::string const& text)
{
    std::string parts;
    for (PackagePart const& part : DividePackage(text, 2))
        parts += (parts.empty() ? "" : "|") + text.substr(part.start, part.length);
    return parts;
}

}

TEST_F(Packages, AreDividedWhereCodeIsComplete)
{
    constexpr struct
    {
        char const *text, *parts;
    } cases[] = {
        {"a\n\nb\n\n\nc\n", "a\n\nb|c"},
        {"f[\n\n\n1]\n\n\n\"x\n\n\ny\"\n\n\n(* a\n\n\nb *)", "f[\n\n\n1]|\"x\n\n\ny\"|(* a\n\n\nb *)"},
        {"a = \n\n\n1\n\n\nb;\n\n\nc!\n\n\nd++\n\n\n#&\n\n\n2.\n\n\ne", "a = \n\n\n1|b;|c!|d++|#&|2.|e"},
        {"a /;\n\n\nb\n\n\n~c", "a /;\n\n\nb|~c"},
        {"(* ::Text:: *)\n(*a*)\n(*b*)\nx\n\n\n", "(* ::Text:: *)\n(*a*)\n(*b*)|x"},
        {"(* ::Text:: *)\n(*a*) x (*b*)\n", "(* ::Text:: *)\n(*a*) x (*b*)"},
        {"(* ::Package:: *) a\n\n\nb", " a|b"},
        // What never closes ends at the next title.
        {"f[\n\n\n(* ::Text:: *)\n(*a*)\n\n\nb (* \n\n\nc", "f[|(* ::Text:: *)\n(*a*)|b (*|c"},
        {"", ""},
        {" \n\n", ""},
    };
    for (auto const& [text, parts] : cases)
        EXPECT_EQ(partsOf(text), parts);
}

TEST_F(Packages, OpenAsCells)
{
    const LiveOwner<Notebook> notebook =
        open("(* ::Package::{400,300}::{{10,Automatic},{Automatic,20}}:: *)\n\n"
             "(* ::Section::Closed:: *)\n(*Tools*)\n\n(* ::Text::Bold:: *)\n(*For \\[Alpha]*)\n"
             "(*and more*)\n\n\nf[x_] := 2`20 x\n\n\n(* ::Input:: *)\n(*f[1]*)\n");
    EXPECT_EQ(cellsOf(*notebook),
              "Section[Tools] Text[For \xCE\xB1\nand more] Code[f[x_] := 2`20 x] Input[f[1]]");
    EXPECT_FALSE(notebook->isModified());
    ASSERT_TRUE(notebook->getStyleDefinitions());
    EXPECT_EQ(notebook->getStyleDefinitions()->text(), std::string_view("Package.nb"));
    EXPECT_EQ(CellGroupState(*notebook->cells.first()), GroupState::Closed);
    EXPECT_TRUE(notebook->cells.last()->isHidden);
    EXPECT_TRUE(CellStyleSetsOption(notebook->ownStyle(), StyleOption::WindowSize));
    EXPECT_TRUE(CellStyleSetsOption(notebook->ownStyle(), StyleOption::WindowMargins));
}

TEST_F(Packages, ChangeOnlyWhereSomebodyHasTyped)
{
    constexpr struct
    {
        char const* text;
        int cell, place; // behind the cell, where there is none in it
        char const *typed, *saved;
    } cases[] = {
        {"(* ::Package:: *)\n\n\n\na=1  \n\n\n\n\nb+\\[Alpha]=2`20 (* caf\xC3\xA9 *)\n\n\nc\n", 1, 0, "x",
         "(* ::Package:: *)\n\n\n\na=1  \n\n\n\n\nxb+\\[Alpha]=2`20 (* caf\xC3\xA9 *)\n\n\nc\n"},
        {"a\n\n\nb\n\n\nc", 1, -1, "x", "a\n\n\nb\n\n\nx\n\n\nc"},
        {"(* ::Text:: *)\n  (* a *)\n(*b*)\n\nc\n", 0, 4, "x", "(* ::Text:: *)\n  (* a *)\n(*xb*)\n\nc\n"},
        {"a\n\n\n(* ::Section::Mine:: *)\n(*t*)\n\n\nb", 1, 1, "x",
         "a\n\n\n(* ::Section::Mine:: *)\n(*tx*)\n\n\nb"},
        {"a\r\n\r\n\r\nb\r\n", 0, 1, "x", "ax\r\n\r\n\r\nb\r\n"},
        {"", -1, -1, "x=\xCE\xB1", "(* ::Package:: *)\n\nx=\\[Alpha]\n"},
        {"a\n\n\n(* ::Output:: *)\n(*3*)\n\n\n(* ::Print:: *)\n(*b*)\n", 0, 0, "x",
         "xa\n\n\n(* ::Output:: *)\n(*3*)\n\n\n(* ::Print:: *)\n(*b*)\n"},
        {"(* \xCE\xB2 *)", 0, 0, "\xCE\xB1", "\xCE\xB1(* \xCE\xB2 *)"},
    };
    for (auto const& [text, cell, place, typed, expected] : cases) {
        const LiveOwner<Notebook> notebook = open(text);
        EXPECT_EQ(saved(*notebook), text);
        if (place >= 0)
            SelectContent(*notebook, *notebook->cells.at(cell), place, place);
        else if (cell >= 0)
            SelectGap(*notebook, *notebook->cells.at(cell), NotebookSelection::BelowCell);
        test::runNotebookSteps(*notebook, '"' + std::string(typed) + '"');
        EXPECT_EQ(saved(*notebook), expected);
        EXPECT_EQ(saved(*notebook), expected) << "again";
    }
}

TEST_F(Packages, StayCodeHoweverTheirCellsShow)
{
    const std::string text = "a\n\n\nf  = 2`20\n";
    for (char const* const steps :
         {"!ToggleCellFormat", "!ToggleCellFormat !ToggleCellFormat", "!Style:\"Text\" Up Down !Undo"}) {
        const LiveOwner<Notebook> notebook = open(text);
        SelectGap(*notebook, *notebook->cells.at(1), NotebookSelection::OnCell);
        test::runNotebookSteps(*notebook, steps);
        EXPECT_EQ(saved(*notebook), text) << steps;
    }
}

// Also where somebody types beside them.
TEST_F(Packages, KeepWhatTheirStringsShow)
{
    for (const std::string text : {R"~(f::usage = "\!\(\*StyleBox[\"x\", \"TI\"]\) gives \!\(\"s\"\).")~",
                                   R"~(a = "\!\(\*SuperscriptBox[\(x\), \(2\)]\)")~",
                                   R"~(a = "\!\(\*StyleBox[\"\\\"b\\\"\", \"MR\"]\)"; c)~"}) {
        const LiveOwner<Notebook> notebook = open(text);
        for (char const* const steps : {"\"x\" Backspace", "Right*2 \"x\" Backspace",
                                        "End Left \"x\" Backspace", "\"(*\" Backspace*2"}) {
            test::runNotebookSteps(*notebook, steps);
            EXPECT_EQ(saved(*notebook), text);
        }
    }
}

TEST_F(Packages, HoldFormulas)
{
    const std::string words = R"(half is \!\(x\/2\), and \!\(a\)*))",
                      usage = R"(f::usage = "the \!\(x\^2\) of \"x\"";)";
    const auto program = [&](std::string const& code) {
        return "(* ::Package:: *)\n\n(* ::Text:: *)\n(*" + words + "\n\n\n" + usage + "\n" + code;
    };
    const LiveOwner<Notebook> notebook = open(program("  g  = \\!\\(x\\/2\\); (* \\!\\(y *)\n"));
    for (const int cell : {0, 1}) {
        SelectContent(*notebook, *notebook->cells.at(cell), 0, 0);
        test::runNotebookSteps(*notebook, "\"x\" Backspace");
    }
    const std::string once = program("  g  = x/2; (* \\!\\(y *)\n");
    EXPECT_EQ(saved(*notebook), once);
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    test::runNotebookSteps(*notebook, "\"x\"");
    EXPECT_EQ(saved(*notebook), std::string(once).insert(once.find("half"), "x"));
}

TEST_F(Packages, KeepTogetherWhatFormulasHold)
{
    constexpr char const* cases[][2] = {
        {R"(a = \!\(x + y\) z)", "a = (x+y) z"},   {R"(a - \!\(b - c\);)", "a - (b-c);"},
        {R"(\!\(a + b\)^2)", "(a+b)^2"},           {R"(f[\!\(a + b\), c])", "f[a+b, c]"},
        {R"(\!\(a b\) + \!\(c\)*d)", "a b + c*d"}, {R"(a  = \!\(x  y\))", "a  = x y"},
        {R"(f /@ \!\(# + 1 &\))", "f /@ (#+1&)"},
    };
    for (auto const& [typed, written] : cases)
        EXPECT_EQ(writtenAgain(typed, true), written);
    // Rows that typing leaves behind are no formulas.
    const LiveOwner<Notebook> notebook = open("a/b/c - d - e");
    test::runNotebookSteps(*notebook, "Right*7 \";\"");
    EXPECT_EQ(saved(*notebook), "a/b/c ;- d - e");
}

TEST_F(Packages, KeepFormulasOfNotebooks)
{
    constexpr char cells[] =
        R"(Cell[TextData[{"a *) ", Cell[BoxData[FormBox[SqrtBox["x"], TraditionalForm]]]}], "Text"],
        Cell[GraphicsData["PostScript", "%!\n0 0 9 9 rectfill"], "Graphics", GeneratedCell->False],
        Cell[BoxData[GridBox[{{"a", "b"}}]], "DisplayFormula"])";
    const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
    ASSERT_TRUE(SaveNotebookToPath(*notebook, folder / "b.q"));
    const LiveOwner<Notebook> read = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*read, folder / "b.q"));
    for (Cell& cell : read->cells)
        LayoutCell(cell); // the boxes are read then
    const auto textOf = [](Cell const* cell) {
        return ExprToString(
            ParseStringToExpr(WriteCellText(const_cast<Cell&>(*cell), {.copiesStored = false})).get());
    };
    EXPECT_EQ(textOf(read->cells.first()),
              R"(Cell[TextData[{"a * ) ", Cell[BoxData[FormBox[SqrtBox["x"], TraditionalForm]]]}], "Text"])");
    const std::string picture = textOf(read->cells.at(1));
    EXPECT_NE(picture.find(R"(Cell[GraphicsData["PostScript", "%!\n0 0 9 9 rectfill"])"), picture.npos)
        << picture;
    EXPECT_EQ(textOf(read->cells.last()), R"(Cell[BoxData[GridBox[{{"a", "b"}}]], "DisplayFormula"])");
}

TEST_F(Packages, KeepEveryByteOfPictures)
{
    std::string data = "*) (* \\\\( (";
    for (char16_t byte = 0; byte <= 0xFF; ++byte)
        AppendToLiteral(data, byte);
    for (int repeated = 0; repeated < 3; ++repeated)
        data += data; // several lines
    const std::string picture = "GraphicsData[\"PDF\", \"" + data + "\"]";
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        "Cell[" + picture + ", \"Graphics\"], Cell[TextData[{\"a \", Cell[" + picture + "]}], \"Text\"]");
    ASSERT_TRUE(SaveNotebookToPath(*notebook, folder / "b.q"));
    const LiveOwner<Notebook> read = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*read, folder / "b.q"));
    const std::string expected = ExprToString(ParseStringToExpr(picture).get());
    for (Cell& cell : read->cells) {
        LayoutCell(cell); // the boxes are read then
        const std::string text =
            ExprToString(ParseStringToExpr(WriteCellText(cell, {.copiesStored = false})).get());
        EXPECT_NE(text.find(expected), text.npos) << text;
    }
}

// Nobody takes it for what a kernel has drawn.
TEST_F(Packages, KeepPicturesThatAreMoved)
{
    const std::string text = "(* ::Package:: *)\n\n(* ::Text:: *)\n(*a*)\n\n\n(* ::Graphics:: *)\n"
                             R"((*\!\(\*Cell[GraphicsData["PostScript", "%!\n0 0 9 9 rectfill"]]\)*))"
                             "\n";
    for (char const* const back : {"!Undo", "!Paste", "Up !Paste"}) {
        const LiveOwner<Notebook> notebook = open(text);
        SelectBracket(*notebook, *notebook->cells.last());
        test::runNotebookSteps(*notebook, "!Cut");
        ASSERT_EQ(saved(*notebook).find("rectfill"), std::string::npos);
        test::runNotebookSteps(*notebook, back);
        EXPECT_NE(saved(*notebook).find("rectfill"), std::string::npos) << back;
    }
}

TEST_F(Packages, GetTheirFormByTheirName)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["a", "Text"], Cell[BoxData["b"], "Code"])");
    EXPECT_TRUE(SaveNotebookToPath(*notebook, folder / "b.q"));
    EXPECT_EQ(test::readFile(folder / "b.q"), "(* ::Package:: *)\n\n(* ::Text:: *)\n(*a*)\n\n\nb\n");
    EXPECT_TRUE(notebook->filePath.empty());
    EXPECT_NE(GetLastError().number, int(TextResource::programWithoutCode));
    const LiveOwner<Notebook> inputs = test::makeNotebook(R"(Cell[BoxData["b"], "Input"])");
    EXPECT_TRUE(SaveNotebookToPath(*inputs, folder / "inputs.q"));
    EXPECT_EQ(GetLastError().number, int(TextResource::programWithoutCode));
    const LiveOwner<Notebook> program = open("b\n");
    EXPECT_TRUE(SaveNotebookToPath(*program, folder / "c.nb"));
    EXPECT_NE(test::readFile(folder / "c.nb").find("Notebook[{"), std::string::npos);
    EXPECT_TRUE(SaveNotebookToPath(*program, folder / "tools"));
    EXPECT_EQ(program->filePath, folder / "tools.q");
    folder.write("mine.q", "mine");
    EXPECT_FALSE(SaveNotebookToPath(*program, folder / "mine"));
    EXPECT_EQ(test::readFile(folder / "mine.q"), "mine");
}

TEST_F(Packages, StayAsTheyWereAlsoAfterACrash)
{
    const LiveOwner<Notebook> before = open("a  =1\r\n\r\n\r\n\r\nb\r\n\r\n\r\nb");
    SelectContent(*before, *before->cells.at(1), 0, 0);
    test::runNotebookSteps(*before, "\"x\"");

    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookText(*notebook, CountedRef<StoredText>::make(WriteNotebookText(*before)),
                                 ContentOrigin::ofUser()));
    notebook->fileKind = Notebook::FileKind::Package;
    notebook->filePath = before->filePath;
    ReadFileFacts(*notebook);
    EXPECT_EQ(saved(*notebook), "a  =1\r\n\r\n\r\nxb\r\n\r\n\r\nb");
}

TEST_F(Packages, KeepCodeOutOfComments)
{
    for (const std::string text :
         {"a *) b", "a (* b", "a (", "(* a *)", ") (", " ::Text:: ", "*", "(*", "*)"}) {
        const std::string comment = PackageComment(text);
        EXPECT_EQ(partsOf("(* ::Text:: *)\n" + comment + "\ncode"), "(* ::Text:: *)\n" + comment + "|code")
            << text;
    }
}

TEST_F(Packages, WriteCodeAsItWasTyped)
{
    constexpr char const* tokens[] = {"f",         "[",
                                      "]",         "{",
                                      "}",         "(",
                                      ")",         "x_Integer",
                                      "1.50",      "2`20",
                                      "16^^ff",    "\"a\\n\\[Beta] b\"",
                                      "\\[Alpha]", "=",
                                      ":=",        "+",
                                      "-",         "*",
                                      "/",         "^",
                                      "<>",        "//",
                                      "/@",        "&",
                                      "#",         "#2",
                                      "'",         "!",
                                      "!=",        "&&",
                                      "->",        ",",
                                      ";",         "(* some (* nested *) text *)",
                                      "..",        "_",
                                      "__",        "`ctx`a",
                                      "%",         "::usage",
                                      "<<a.q",     "@@",
                                      "?a",        " ",
                                      " ",         " ",
                                      "  ",        "\t",
                                      "\n",        "\n",
                                      "\n    ",    "\n\t"};
    std::mt19937 random(7);
    for (int round = 0; round < 400; ++round) {
        std::string code = "a";
        for (unsigned length = random() % 30; length > 0; --length)
            code += tokens[random() % std::size(tokens)];
        code += "b";
        EXPECT_EQ(writtenAgain(code, true), code);
    }
}

// Cells of notebooks hold more than can be typed.
TEST_F(Packages, KeepWhatNotebooksSay)
{
    constexpr struct
    {
        char const *cell, *written;
    } cases[] = {
        {R"(BoxData[RowBox[{"a", "  =", StyleBox["5  ", FontColor->Red], "(* c  d *);"}]], "Code")",
         "a  =5  (* c  d *);"},
        {R"(BoxData[RowBox[{"a", "=", TemplateBox[{"1", "2"}, "Foo"]}]], "Code")",
         "a=\\!\\(\\*TemplateBox[{\"1\", \"2\"}, \"Foo\"]\\)"},
        {R"(BoxData[RowBox[{"a", "=", TagBox["5", Foo]}]], "Code")", "a=\\!\\(\\*TagBox[\"5\", Foo]\\)"},
        {R"(BoxData[RowBox[{"a", "=", TooltipBox["5", "tip"]}]], "Code")", "a=5"},
        // A name that ends its comment would run as code.
        {R"("text", "a *) Quit[] (* b")", "(* ::Text:: *)\n(*text*)"},
    };
    for (auto const& [cell, written] : cases) {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        ASSERT_TRUE(ReadNotebookText(
            *notebook, CountedRef<StoredText>::make("Notebook[{Cell[" + std::string(cell) + "]}]"),
            ContentOrigin::ofUser()));
        EXPECT_EQ(PackageWriter(*notebook, nullptr).write(),
                  "(* ::Package:: *)\n\n" + std::string(written) + "\n");
    }
}

// Whatever is done to the cells, what was saved reads back as the same.
TEST_F(Packages, ReadBackAsTheyWereWritten)
{
    constexpr char const* codes[] = {"f[x_] := 2 x",
                                     "a = {1,\n  2}",
                                     "(* why *)\nb",
                                     "\"*\"; \"\\n\"",
                                     "c",
                                     R"~(d = "\!\(x\^2\)" + \!\(\*TemplateBox[{"1"}, "Foo"]\))~"};
    constexpr char const* steps[] = {"Down",
                                     "Down*3",
                                     "Up*2",
                                     "Right*4",
                                     "\"new\"",
                                     "Return \"more\"",
                                     "!Cut",
                                     "!Paste",
                                     "!Style:\"Text\"",
                                     "!Style:\"Section\"",
                                     "!Style:\"Code\"",
                                     "Delete",
                                     "!Undo",
                                     "!SelectAll !OpenCloseGroup",
                                     "!Bold"};
    std::mt19937 random(3);
    const auto any = [&](auto const& of) { return std::string(of[random() % std::size(of)]); };
    for (int round = 0; round < 25; ++round) {
        std::string text = random() % 2 ? "(* ::Package:: *)\n\n" : "";
        for (unsigned cells = random() % 30; cells > 0; --cells)
            text += random() % 2 ? any(codes) + "\n\n\n"
                                 : "(* ::" + std::string(random() % 2 ? "Text" : "Section") +
                                       ":: *)\n(*A (* b *) \\!\\(c\\)*)\n\n";
        const LiveOwner<Notebook> notebook = open(text);
        ASSERT_EQ(saved(*notebook), text);
        for (int step = 0; step < 8; ++step) {
            test::runNotebookSteps(*notebook, any(steps));
            const std::string written = saved(*notebook);
            const LiveOwner<Notebook> read = LiveOwner<Notebook>::make();
            ASSERT_TRUE(ReadNotebookFile(*read, folder.write("b.q", written)));
            ASSERT_EQ(cellsOf(*read), cellsOf(*notebook)) << written;
        }
    }
}

TEST_F(Packages, SurviveDamage)
{
    const std::string sample = "(* ::Package::{400,300}:: *)\n\n(* ::Text::RGBColor[1,0,0]:: "
                               "*)\n(*a\\[Alpha]*)\n\n\nf[\"x\", {1}]\n\n\n";
    test::fuzz({sample, sample + sample + sample}, 300, [&](std::string const& text) {
        EXPECT_EQ(writtenAgain(text, false), text);
        writtenAgain(text, true);
    });
    // Their time grows with their length, not with its square.
    std::string headers;
    while (headers.size() < 1'000'000)
        headers += "(* ::Package:: x\n\n\n";
    EXPECT_EQ(DividePackage(headers, 2).size(), headers.size() / 19);
    EXPECT_EQ(DividePackage("a+" + std::string(1'000'000, '\n') + "b", 2).size(), 1U);
}
