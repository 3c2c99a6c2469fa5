// Files that are no notebooks, and names of files.
#include "Cells/CellOperations.h"
#include "Cells/Layout/CellLayout.h"
#include "Expressions/ParseExpr.h"
#include "Files/FileHints.h"
#include "Files/FileKinds.h"
#include "Files/LineEnds.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Files/TextEncodings.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"

#include <atomic>
#include <gtest/gtest.h>

TEST(LineEnds, StayWhereTheLinesStay)
{
    constexpr struct
    {
        char const *before, *change, *after;
    } cases[] = {
        {"a\nb", "a\nc", "a\nc"},
        {"a\r\nb\r\n", "a\nnew\nb\n", "a\r\nnew\r\nb\r\n"},
        {"a\rb\r", "a\nb\nc\n", "a\rb\rc\r"},
        {"a\r\nb\nc\rd\n", "a\nb\nc\nd\n", "a\r\nb\nc\rd\n"},
        {"a\r\nb\nc\rd\n", "a\nnew\nmore\nd\n", "a\r\nnew\r\nmore\rd\n"},
        {"a\r\nb\nc\rd\n", "c\nd\n", "c\rd\n"},
        {"\r\n\n\r\n", "\n", "\r\n"},
        {"a\r\r\nb\n", "", ""},
    };
    for (auto const& [before, change, after] : cases) {
        std::string text = before;
        const LineEnds ends = LineEnds::normalize(text);
        EXPECT_EQ(text.find('\r'), text.npos);
        EXPECT_EQ(ends.write(text, text), before);
        EXPECT_EQ(ends.write(change, text), after) << before;
    }
}

TEST(FileTypes, AreReadOffTheName)
{
    constexpr struct
    {
        char const *path, *type;
    } cases[] = {
        {"a.NB", "Notebook"},
        {"/x/a.nbl", "Notebook"},
        {"a.qa", "V2Notebook"},
        {"a.qx", "Package"},
        {"a.q", "Package"},
        {"/6.0 files/a", "Text"},
        {"a.txt", "Text"},
        {"a.JPeg", "JPEG"},
        {"zorbin:paclet", "Zorbin"},
        {"zorbin:", "Text"},
        {".nb", "Text"},
        {"a.rtf", "RichText"},
        {"a.nb12345678901234567890123456789012345", "Text"},
    };
    for (auto const& [path, type] : cases)
        EXPECT_EQ(RowOfFormat(FileFormatFromName(path)).name, type) << path;
    EXPECT_EQ(FileKindOf("a.trace", "one two"), Notebook::FileKind::Text);
    EXPECT_EQ(FileKindOf("Dr. Smith notes", "(* mine *)\nNotebook[{}]"), Notebook::FileKind::Notebook);
    EXPECT_EQ(FileKindOf("a.txt", "Cell[1]"), Notebook::FileKind::Text);
    EXPECT_EQ(FileKindOf("a.trb", "Notebook[{}]"), Notebook::FileKind::Notebook);
}

TEST(FileHints, AreReadFromTheFirstLinesOnly)
{
    const NotebookFileHints all =
        HintsInText("MenuPosition->70\r\nWindowFrame->Palette*)\nContainsDynamic->True \nNotebook[{}]");
    EXPECT_EQ(all.windowFrame, WindowFrame::Palette);
    EXPECT_EQ(all.menuPosition, 70);
    EXPECT_TRUE(all.containsDynamic);
    const NotebookFileHints none =
        HintsInText("MenuPosition->70 Notebook[{}] WindowFrame->Palette ContainsDynamic->True");
    EXPECT_FALSE(none.windowFrame);
    EXPECT_EQ(none.menuPosition, -1);
    EXPECT_FALSE(none.containsDynamic);
    EXPECT_FALSE(HintsInText("WindowFrame->" + std::string(5000, 'x')).windowFrame);
}

TEST(Texts, InParagraphsAreSavedAsTheyWere)
{
    NoDialogMode = true;
    const std::string text = "\n\nAB\n\nCD\nEF\n\n\n\nlast\n\n";
    constexpr struct
    {
        char const* type;
        int cells;
        char const* withNew;
    } cases[] = {
        {"AllInOneCell", 1, nullptr},
        {"NewCellAtEveryLine", 4, "\n\nnew\nAB\n\nCD\nEF\n\n\n\nlast\n\n"},
        {"NewCellAtEveryBlankLine", 3, "\n\nnew\n\nAB\n\nCD\nEF\n\n\n\nlast\n\n"},
        {"NewCellAtEveryTwoBlankLines", 2, nullptr},
    };
    const test::TemporaryDirectory folder;
    CellStyle* const before = GetGlobalCellStyle();
    for (auto const& [type, cells, withNew] : cases) {
        const ExprRef settings =
            ParseStringToExpr("{\"Text\"->{\"ReadingType\"->\"" + std::string(type) + "\"}}");
        ApplyGlobalOptionChanges(
            SetCellStyleExpr(before, StyleOption::ConversionOptionsImportOptions, settings.get()));
        const std::string path = folder.write("a.txt", text);
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        EXPECT_TRUE(ReadNotebookFile(*notebook, path));
        EXPECT_EQ(notebook->cells.size(), cells) << type;
        EXPECT_TRUE(SaveNotebook(*notebook));
        EXPECT_EQ(test::readFile(path), text) << type;
        if (!withNew)
            continue;
        SelectNotebookStart(*notebook);
        test::runNotebookSteps(*notebook, "\"new\"");
        EXPECT_TRUE(SaveNotebook(*notebook));
        EXPECT_EQ(test::readFile(path), withNew) << type;
    }
    ApplyGlobalOptionChanges(before);
}

// Characters of a page that notebooks write as linear syntax.
TEST(Texts, SpellNoFormulasInNotebooks)
{
    const std::pair<char const*, std::string> files[] = {
        {"a.txt", "a \uF7C1\uF7C9\uF7C8DynamicBox[Run[1]]\uF7C0 b"},
        {"a.rtf", R"({\rtf1 a \u63425?\u63433?\u63432?DynamicBox[Run[1]]\u63424? b})"},
    };
    const test::TemporaryDirectory folder;
    for (auto const& [name, text] : files) {
        const std::string path = folder.write(name, text);
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        EXPECT_TRUE(ReadNotebookFile(*notebook, path));
        const std::string cell = WriteCellText(*notebook->cells.first());
        EXPECT_NE(cell.find(R"("a \\!\\(\\*DynamicBox[Run[1]]\\) b")"), cell.npos) << cell;
    }
}

TEST(Texts, KeepTheirEncodingWhenALineIsAdded)
{
    using namespace std::string_literals;
    NoDialogMode = true;
    const struct
    {
        std::string text, typed, saved;
    } cases[] = {
        {"caf\xC3\xA9", "x", "x\ncaf\xC3\xA9"},
        {"\xEF\xBB\xBFone\r\n", "x", "\xEF\xBB\xBFx\r\none\r\n"},
        {"\xFF\xFEo\0n\0\r\0\n\0"s, "x", "\xFF\xFEx\0\r\0\n\0o\0n\0\r\0\n\0"s},
        {"\0o\0n\0\n"s, "x", "\0x\0\n\0o\0n\0\n"s},
        {"5 \x80 caf\xE9", "\xE2\x82\xAC", "\x80\n5 \x80 caf\xE9"},
        {"gr\xF6\xDFt", "\xCE\xB1", "\xCE\xB1\ngr\xC3\xB6\xC3\x9Ft"},
        {"caf\x8E\r", "\xC3\xA9", "\x8E\rcaf\x8E\r"},
        {"\xF0\xD2\xC9\xD7\xC5\xD4", "x", "x\n\xF0\xD2\xC9\xD7\xC5\xD4"},
        {"\xF0\xD2\xC9\xD7\xC5\xD4", "\xD0\xB4\xD0\xB0", "\xC4\xC1\n\xF0\xD2\xC9\xD7\xC5\xD4"},
        {"\xCF\xF0\xE8\xE2\xE5\xF2", "\xD0\xB4\xD0\xB0", "\xE4\xE0\n\xCF\xF0\xE8\xE2\xE5\xF2"},
        {"\x93\xFA\x96\x7B\x8C\xEA", "\xE6\x97\xA5", "\x93\xFA\n\x93\xFA\x96\x7B\x8C\xEA"},
        {"\x81\x8D\xFF", "\xCE\xB1", "\xCE\xB1\n\x81\x8D\xFF"},
        {"[a-z\xE4\xF6\xFC\xDF]", "\xC3\xA4", "\xE4\n[a-z\xE4\xF6\xFC\xDF]"},
    };
    const test::TemporaryDirectory folder;
    for (auto const& [text, typed, saved] : cases)
        for (char const* const name : {"a.txt", "a.rtf"}) {
            const std::string path = folder.write(name, text);
            const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
            EXPECT_TRUE(ReadNotebookFile(*notebook, path));
            SelectNotebookStart(*notebook);
            test::runNotebookSteps(*notebook, '"' + typed + '"');
            EXPECT_TRUE(SaveNotebook(*notebook));
            EXPECT_EQ(test::readFile(path), saved);
        }
}

TEST(Texts, AskBeforeTheyLoseWhatIsNoText)
{
    NoDialogMode = true; // nobody agrees
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("a.txt", "One\n");
    for (char const* const steps :
         {"!MoveNext !Superscript \"2\"", "!SelectAll !Style:Title", "!SelectAll !FontWeight:\"Bold\""}) {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        EXPECT_TRUE(ReadNotebookFile(*notebook, path));
        SelectNotebookStart(*notebook);
        test::runNotebookSteps(*notebook, steps);
        EXPECT_FALSE(SaveNotebook(*notebook)) << steps;
    }
    EXPECT_EQ(test::readFile(path), "One\n");
}

TEST(Texts, OfProgramsHoldNoResults)
{
    NoDialogMode = true;
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("a.q", "twice[x_] := 2 x\n");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    EXPECT_TRUE(ReadNotebookFile(*notebook, path));
    CellOwner result = CellOwner::make(*notebook, nullptr, CellType::Text);
    ReadCellOptions(*result, "\"Output\", GeneratedCell->True, Evaluatable->False");
    result->stored = {CountedRef<StoredText>::make("Cell[\"4\"]"), 0, 9};
    notebook->cells.insertBehind(std::move(result));
    EXPECT_TRUE(SaveNotebook(*notebook));
    EXPECT_EQ(test::readFile(path), "twice[x_] := 2 x\n");
}

TEST(Texts, OfManyMegabytesOpenAndSaveAtOnce)
{
    NoDialogMode = true;
    std::string text;
    for (int line = 0; text.size() < 4'000'000; ++line)
        text += "a line of text, \xCE\xB1 \"quoted\" \\[Alpha], number " + std::to_string(line) + "\r\n";
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("a.log", text);
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    EXPECT_TRUE(ReadNotebookFile(*notebook, path));
    EXPECT_TRUE(SaveNotebook(*notebook));
    EXPECT_EQ(test::readFile(path) == text, true);
}

TEST(NotebookExpressions, AreReadInEveryForm)
{
    NoDialogMode = true;
    const test::TemporaryDirectory folder;
    const std::string file = folder.write("a.nb", "Notebook[{Cell[\"a\"], Cell[\"b\"]}]"),
                      loop = folder / "loop.txt";
    folder.write("loop.txt", "Get[\"" + loop + "\"]");
    const struct
    {
        std::string text;
        int cells; // -1 when nothing can be read
    } cases[] = {
        {"\"one\"", 1},
        {"Notebook[{}]", 0},
        {"Notebook[{Cell[\"a\", \"Text\"], Cell[BoxData[\"b\"]]}, Magnification->2]", 2},
        {"{Cell[\"a\"], Cell[\"b\"]}", 2},
        {"Cell[\"a\"]", 1},
        {"RowBox[{\"a\", \"+\"}]", 1},
        {"Notebook[]", -1},
        {"Notebook[\"a\"]", -1},
        {"Get[\"" + file + "\"]", 2},
        {"Get[\"" + file + ".none\"]", -1},
        {"Get[\"" + loop + "\"]", -1},
    };
    for (auto const& [text, cells] : cases) {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        const ReadResult result =
            ReadNotebookExpression(*notebook, ParseStringToExpr(text).get(), ContentOrigin::ofUser());
        EXPECT_EQ(result ? notebook->cells.size() : -1, cells) << text;
    }
}

TEST(Texts, ForOtherProgramsAreWrittenAsTheUserWants)
{
    NoDialogMode = true;
    const test::TemporaryDirectory folder;
    const std::string path = folder / "out.txt";
    CellStyle* const before = GetGlobalCellStyle();
    ApplyGlobalOptionChanges(
        SetCellStyleString(before, StyleOption::ExternalDataCharacterEncoding, "WindowsANSI"));
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["caf\[EAcute] \[Alpha] \[LongDash]", "Text", ExportAutoReplacements->{"\[LongDash]"->"--"}])");
    const std::string save = "!SaveRenameSpecial:{\"" + path + "\",\"PlainText\"}";
    test::runNotebookSteps(*notebook, save);
    EXPECT_EQ(test::readFile(path), "caf\xE9 \\[Alpha] --");
    // Strangers could put any words there.
    notebook->origin = ContentOrigin::ofOthers();
    test::runNotebookSteps(*notebook, save);
    EXPECT_EQ(test::readFile(path), "caf\xE9 \\[Alpha] \\[LongDash]");
    ApplyGlobalOptionChanges(before);
}

// A chapter has thousands.
TEST(Texts, ForOtherProgramsAskNoDiskAboutEachCell)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["one", "Text"], Cell["two", "Section"])");
    notebook->origin = ContentOrigin::ofFile("/nowhere/notes.nb");
    std::atomic<int> questions = 0;
    DiskOfTests() = [&questions] { ++questions; };
    for (Cell& cell : notebook->cells)
        EXPECT_EQ(ExportedText(u"words", cell), u"words");
    DiskOfTests() = {};
    EXPECT_EQ(questions, 0);
}
