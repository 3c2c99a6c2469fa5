#include "Export/PrintNotebook.h"

#include "Cells/CellOperations.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/CellPages.h"
#include "Cells/Layout/PageGeometry.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/ServicesForBoxes.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Export/DocumentAppearance.h"
#include "Expressions/ParseExpr.h"
#include "Files/FileText.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/SaveSelection.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Notebook/CopyNotebook.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/FullDisk.h"
#include "Support/NotebookScript.h"
#include "Support/PlainMainLoop.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <random>
#include <ranges>
#include <sstream>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

using enum StyleOption;

// What the drawing calls say of texts and pages; where the lines of a page stand is theirs.
LiveOwner<Notebook> notebookOf(std::string_view text)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make(std::string(text)), ContentOrigin::ofUser());
    return notebook;
}

std::string pagesOf(std::string_view text, PrintedPart part = PrintedPart::All)
{
    return DrawPrintedPages(*notebookOf(text), part, FileFormat::Text);
}

std::string paragraphs(int count)
{
    std::string cells;
    for (int i = 1; i <= count; ++i)
        cells += (i > 1 ? "," : "") + ("Cell[\"Paragraph " + std::to_string(i) + "\", \"Text\"]");
    return cells;
}

int countOf(std::string_view text, std::string_view part)
{
    int count = 0;
    for (std::size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1))
        ++count;
    return count;
}

std::string outputOf(std::string const& command)
{
    std::string output;
    FILE* const pipe = popen(command.c_str(), "r");
    for (int byte; pipe && (byte = std::fgetc(pipe)) != EOF;)
        output += char(byte);
    if (pipe)
        pclose(pipe);
    return output;
}

}

class PrintedFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(PrintedFixture, ShowsTheExpectedPages)
{
    test::expectDump(GetParam(), pagesOf(test::readFile(GetParam())));
}

INSTANTIATE_TEST_SUITE_P(Export, PrintedFixture, testing::ValuesIn(test::fixtures("Export", ".nb")),
                         test::fixtureName);

TEST(PrintedPages, SayNothingOfWhatIsHidden)
{
    EXPECT_EQ(
        pagesOf(R"(Notebook[{Cell[CellGroupData[{Cell["a", "Section"], Cell["b", "Text"]}, Closed]]}])"),
        pagesOf(R"(Notebook[{Cell["a", "Section"]}])"));
}

TEST(PrintedPages, ShowWordsInFormulasWithoutQuotes)
{
    const auto hasQuotes = [](std::string const& cell) {
        const std::string page = pagesOf("Notebook[{" + cell + "}]");
        EXPECT_EQ(countOf(page, "mol"), 1) << page;
        return page.find(R"(\")") != page.npos;
    };
    for (char const* const cell :
         {R"(Cell[BoxData["\"mol\""], "DisplayFormula"])",
          R"(Cell[BoxData[FormBox["\"mol\"", TraditionalForm]], "DisplayFormulaNumbered"])",
          R"(Cell[TextData[{"5 ", Cell[BoxData[FormBox["\"mol\"", TraditionalForm]]]}], "Text"])"})
        EXPECT_FALSE(hasQuotes(cell)) << cell;
    EXPECT_TRUE(hasQuotes(R"(Cell[BoxData["\"mol\""], "Input"])"));
}

TEST(PrintedPages, HaveNothingInEmptyEntriesOfTables)
{
    const auto squaresIn = [](std::string const& boxes) {
        return countOf(pagesOf("Notebook[{Cell[BoxData[" + boxes + "], \"DisplayFormula\"]}]"), "\nglyphs ");
    };
    EXPECT_EQ(squaresIn(R"(GridBox[{{"\[Placeholder]", "a"}, {"b", ""}}])"), 0);
    EXPECT_EQ(squaresIn(R"(RowBox[{"3", "+", "\[Placeholder]"}])"), 1) << "something to be filled in by hand";
}

TEST(PrintedPages, HaveTheHeadersOfTheirStyleSheetBesideTheirOwn)
{
    const std::string page = pagesOf(R"(Notebook[{Cell["a", "Text"]},
        PageHeaders -> {{Inherited, Inherited, Inherited}, {Inherited, "Own", None}},
        StyleDefinitions -> Notebook[{Cell[StyleData["Notebook"],
            PageHeaders -> {{None, None, None}, {"House", "Middle", "End"}}]}]])");
    for (auto const& [word, count] : {std::pair("House", 1), {"Own", 1}, {"Middle", 0}, {"End", 0}})
        EXPECT_EQ(countOf(page, word), count) << word;
}

TEST(PrintedPages, LeaveTheNotebookAsItIs)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(100));
    CellStyle* const style = notebook->ownStyle();
    const std::string before = test::cellsText(*notebook);
    const std::uint32_t generation = notebook->generation();
    EXPECT_GT(PrintedPages(*notebook, PrintedPart::All).pageCount(), 1);
    EXPECT_EQ(test::cellsText(*notebook), before);
    EXPECT_EQ(notebook->ownStyle(), style);
    EXPECT_EQ(notebook->generation(), generation);
    EXPECT_FALSE(notebook->isModified());
}

// A heading, texts of all lengths, formulas; some begin a page, some stay whole.
std::string randomNotes(std::minstd_rand& random)
{
    constexpr char const* styles[] = {"Section", "Text", "Text", "Text", "Item", "Unknown", "Input"};
    constexpr char const* options[] = {"",
                                       "",
                                       "",
                                       "",
                                       ", PageBreakAbove -> True",
                                       ", PageBreakWithin -> False",
                                       ", PageBreakBelow -> False",
                                       ", Magnification -> 1.3"};
    constexpr char const* others[] = {
        R"(Cell[BoxData[FractionBox["1", "n"]], "DisplayFormula"])",
        R"(Cell[BoxData[GridBox[{{"a", "b"}, {"c", SqrtBox["d"]}, {"e", "f"}}]], "Output"])",
        R"(Cell[BoxData[GraphicsBox[{DiskBox[{0, 0}]}]], "Output"])",
        R"(Cell[BoxData[RowBox[{CheckboxBox[True], SliderBox[0.5], ButtonBox["\"Press\""]}]], "Output"])",
        R"(Cell[BoxData[InputFieldBox["x"]], "Output"])",
        R"(Cell[TextData[{"With ", Cell[BoxData[SuperscriptBox["x", "2"]]], StyleBox[" large", FontSize -> 30]}], "Text"])",
        R"(Cell["Framed", "Text", CellFrame -> True, CellDingbat -> "Note"])"};
    std::string cells;
    for (int i = 0; i < 60; ++i) {
        if (i > 0 && random() % 3 == 0) {
            cells += std::string(",") + others[random() % std::size(others)];
            continue;
        }
        std::string words = "Words";
        for (auto count = random() % 150; count > 0; --count)
            words += random() % 3 == 0 ? " of many" : random() % 2 == 0 ? " kinds" : " (internationally)";
        cells += std::string(i > 0 ? "," : "") + "Cell[\"" + words + "\", \"" +
                 styles[random() % std::size(styles)] + "\"" + options[random() % std::size(options)] + "]";
    }
    return cells;
}

std::vector<std::vector<FixCoord>> breaksOf(Notebook& notebook)
{
    for (Cell& cell : notebook.cells)
        LayoutCell(cell);
    const PageBreaks breaks(notebook, *notebook.cells.last());
    std::vector<std::vector<FixCoord>> places;
    for (Cell const& cell : notebook.cells) {
        const std::span<FixCoord const> inCell = breaks.in(cell);
        places.emplace_back(inCell.begin(), inCell.end());
    }
    return places;
}

TEST(PrintedPages, AreThoseThatTheWindowShows)
{
    std::minstd_rand random(3);
    for (char const* const paper : {"{595, 842}", "{420, 595}"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(randomNotes(random));
        const auto set = [&](CommandOrOption option, std::string const& value) {
            SetOptionInScope(*notebook, OptionScope::NotebookDefault, option, ParseStringToExpr(value).get());
        };
        set(CommandOrOption::PrintingOptions, std::string("{\"PageSize\" -> ") + paper + "}");
        const int pages = PrintedPages(*notebook, PrintedPart::All).pageCount();
        const LiveOwner<Notebook> copy = CopyNotebook(*notebook);
        LookAsOnPaper(*copy);
        const PaperDisplay onPaper(*copy, PageTextSize(copy->style()).x);
        const std::vector<std::vector<FixCoord>> expected = breaksOf(*copy);

        set(CommandOrOption::ShowPageBreaks, "True");
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        for (char const* const size : {"{300, 400}", "{1200, 700}"})
            for (char const* const magnification : {"1", "0.75", "1.25", "3"}) {
                set(CommandOrOption::WindowSize, size);
                set(CommandOrOption::Magnification, magnification);
                window->view().update();
                EXPECT_EQ(breaksOf(*notebook), expected) << paper << size << magnification;
                window->view().scrollTo(window->view().lastScrollTop());
                EXPECT_EQ(window->view().lastPage(), pages) << paper << size << magnification;
            }
    }
}

TEST(PrintedPages, FollowThePageRange)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(300));
    const int all = PrintedPages(*notebook, PrintedPart::All).pageCount();
    ASSERT_GT(all, 4);
    struct Case
    {
        int first, last, startingNumber, expectedFirst, expectedLast;
    };
    const Case cases[] = {{0, 0, 1, 1, all},  {2, 3, 1, 2, 3},    {0, 99, 1, 1, all}, {3, 2, 1, 2, 3},
                          {12, 13, 11, 2, 3}, {0, 0, -5, 1, all}, {1, 12, 11, 1, 2}};
    for (Case const& each : cases) {
        notebook->setOwnStyle(SetCellStyleInt(notebook->ownStyle(), PrintingStartingPageNumber,
                                              each.startingNumber * FixCoordsPerPoint));
        const std::vector<PrintedSheet> sheets =
            PrintedPages(*notebook, PrintedPart::All).sheets({{each.first, each.last}});
        ASSERT_FALSE(sheets.empty());
        EXPECT_EQ(sheets.front().page, each.expectedFirst) << each.first << '-' << each.last;
        EXPECT_EQ(sheets.back().page, each.expectedLast) << each.first << '-' << each.last;
    }
    notebook->setOwnStyle(
        SetCellStyleInt(notebook->ownStyle(), PrintingStartingPageNumber, FixCoordsPerPoint));
    std::vector<int> listed;
    for (PrintedSheet const& sheet :
         PrintedPages(*notebook, PrintedPart::All).sheets({{all + 1, all + 9}, {1, 1}, {3, 4}}))
        listed.push_back(sheet.page);
    EXPECT_EQ(listed, (std::vector{1, 3, 4}));
}

TEST(PrintedPages, AreNoOthersThanTheChosenOnes)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(100));
    const int all = PrintedPages(*notebook, PrintedPart::All).pageCount();
    notebook->setOwnStyle(
        SetCellStyleInt(notebook->ownStyle(), PrintingStartingPageNumber, 17 * FixCoordsPerPoint));
    const std::string path = testing::TempDir() + "chosen.pdf";
    for (auto const& [first, last] : {std::pair{1, 3}, {0, 3}, {17 + all, 99}, {99, 0}}) {
        notebook->setOwnStyle(SetCellStylePoint(notebook->ownStyle(), PrintingPageRange,
                                                {first ? first * FixCoordsPerPoint : AutomaticLength,
                                                 last ? last * FixCoordsPerPoint : AutomaticLength}));
        ClearErrorDialogState();
        EXPECT_FALSE(PrintNotebookToFile(*notebook, PrintedPart::All, path));
        const std::string complaint = GetLastError().text;
        EXPECT_NE(complaint.find("from 17 to " + std::to_string(16 + all)), std::string::npos) << complaint;
        EXPECT_FALSE(std::filesystem::exists(path));
    }
}

TEST(PrintedPages, AreToldOfNumbersThatReferToNothing)
{
    const auto isToldOf = [](std::string const& tag) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            R"(Cell["a", "Section", CellTags -> "there"], Cell[TextData[CounterBox["Section", ")" + tag +
            R"("]], "Text"])");
        ClearErrorDialogState();
        const bool before = std::exchange(NoDialogMode, false);
        EXPECT_FALSE(DrawPrintedPages(*notebook, PrintedPart::All, FileFormat::PDF, {}).empty());
        NoDialogMode = before;
        return GetLastError().text.find('"' + tag + '"') != std::string::npos;
    };
    EXPECT_TRUE(isToldOf("gone"));
    EXPECT_FALSE(isToldOf("there"));
}

// That of the notebook's options is for prints, not for documents that hold all of it.
TEST(PrintedPages, AreAllInSavedDocuments)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(100));
    notebook->setOwnStyle(SetCellStylePoint(notebook->ownStyle(), PrintingPageRange,
                                            {2 * FixCoordsPerPoint, 2 * FixCoordsPerPoint}));
    const std::string path = testing::TempDir() + "whole.pdf";
    const auto paragraphsIn = [&] { return countOf(outputOf("pdftotext '" + path + "' -"), "Paragraph"); };
    ASSERT_TRUE(SaveNotebookInForm(*notebook, path, ClipboardFormat::PDF));
    EXPECT_EQ(paragraphsIn(), 100);
    ASSERT_TRUE(PrintNotebookToFile(*notebook, PrintedPart::All, path));
    EXPECT_LT(paragraphsIn(), 100);
    std::filesystem::remove(path);
}

// As the user has chosen behind the dialog's Properties.
TEST(PrintedPages, LieAsThePaperDoes)
{
    constexpr Point upright = {300 * FixCoordsPerPoint, 400 * FixCoordsPerPoint},
                    lying = {upright.y, upright.x};
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(100));
    for (Point const& own : {Point{AutomaticLength, AutomaticLength}, upright}) {
        notebook->setOwnStyle(SetCellStylePoint(notebook->ownStyle(), PrintingOptionsPageSize, own));
        const PrintedPages usual(*notebook, PrintedPart::All), standing(*notebook, PrintedPart::All, upright),
            turned(*notebook, PrintedPart::All, lying);
        EXPECT_EQ(standing.paper(), usual.paper());
        EXPECT_EQ(turned.paper(), (Point{usual.paper().y, usual.paper().x}));
        EXPECT_GT(turned.pageCount(), usual.pageCount());
    }
}

TEST(PrintedPages, HaveTheMarginsThatAreChosenForThem)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(100));
    constexpr FixCoord wide = 250 * FixCoordsPerPoint;
    const PrintedPages usual(*notebook, PrintedPart::All),
        narrow(*notebook, PrintedPart::All, {}, Rect{wide, 0, wide, 0});
    EXPECT_GT(narrow.pageCount(), usual.pageCount());
}

TEST(PrintedPages, AreStoppedWithoutAComplaint)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(10));
    const std::string path = testing::TempDir() + "stopped.pdf";
    testing::internal::CaptureStderr();
    RequestUserInterrupt();
    EXPECT_FALSE(SaveNotebookInForm(*notebook, path, ClipboardFormat::PDF));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_FALSE(std::filesystem::exists(path));
}

// What is cut through would show on both pages.
TEST(PrintedPages, EndBetweenLinesAndRows)
{
    std::string row, rows;
    for (int i = 1000; i < 2000; ++i)
        row += (i > 1000 ? ", \",\", \"n" : "\"n") + std::to_string(i) + "\"";
    for (int i = 1000; i < 1100; ++i)
        rows += (i > 1000 ? ", {\"n" : "{\"n") + std::to_string(i) + "\", \"x\"}";
    for (std::string const& boxes :
         {"RowBox[{\"{\", RowBox[{" + row + "}], \"}\"}]", "GridBox[{" + rows + "}]",
          "FormBox[RowBox[{\"m\", \"=\", RowBox[{\"(\", GridBox[{" + rows +
              "}], \")\"}]}], TraditionalForm]"}) {
        const std::string text = pagesOf("Notebook[{Cell[\"Before\", \"Text\"], Cell[BoxData[" + boxes +
                                         "], \"Output\", PageBreakWithin -> False]}]");
        EXPECT_GT(countOf(text, "end of page"), 1);
        // What no page can hold whole need not wait for a new one.
        EXPECT_LT(text.find("n1000"), text.find("end of page"));
        for (int i = 1000; i < 1100; ++i)
            EXPECT_EQ(countOf(text, "n" + std::to_string(i)), 1) << i;
    }
}

TEST(PrintedPages, HoldMoreOfSmallerText)
{
    const auto pages = [](char const* scale) {
        return countOf(pagesOf("Notebook[{" + paragraphs(200) +
                               "}, PrintingOptions -> {\"Magnification\" -> " + scale + "}]"),
                       "end of page");
    };
    const int usual = pages("1");
    EXPECT_NEAR(2 * pages("0.5"), usual, 1);
    EXPECT_NEAR(pages("2"), 2 * usual, 2);
}

TEST(PrintedPages, ShowOnlySelectedCellsWhenAsked)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["One", "Text"], Cell["Two", "Text"], Cell["Three", "Text"])");
    test::runNotebookSteps(*notebook, "!SelectAll");
    const std::string all = DrawPrintedPages(*notebook, PrintedPart::Selection, FileFormat::Text);
    EXPECT_NE(all.find("One"), all.npos);
    EXPECT_NE(all.find("Three"), all.npos);
    SelectNotebookStart(*notebook);
    EXPECT_EQ(DrawPrintedPages(*notebook, PrintedPart::Selection, FileFormat::Text), "");
    // Of a selection inside of a cell, what is selected.
    SelectContent(*notebook, *notebook->cells.last(), 0, 2);
    const std::string part = DrawPrintedPages(*notebook, PrintedPart::Selection, FileFormat::Text);
    EXPECT_NE(part.find("\"Th\""), part.npos) << part;
}

TEST(PrintedPages, KeepHeadingsAndCaptionsWithWhatTheyBelongTo)
{
    for (std::string const& cells :
         {R"(Cell["first", "Section"], Cell[BoxData["second"], "Output"])",
          R"(Cell[BoxData["first"], "Output", CellSize -> {Automatic, 400}], Cell["second", "Caption"])"})
        for (int height = 200; height < 880; height += 5) {
            const std::string text = pagesOf("Notebook[{Cell[\"\", \"Text\", CellSize -> {Automatic, " +
                                             std::to_string(height) + "}], " + cells + "}]");
            const std::size_t first = text.find("first"), second = text.find("second");
            ASSERT_LT(first, second);
            EXPECT_EQ(text.substr(first, second - first).find("end of page"), text.npos) << height << cells;
        }
}

TEST(PrintedPages, EndBetweenTheRowsOfATableInAText)
{
    std::string rows;
    for (int i = 0; i < 100; ++i)
        rows += std::string(i > 0 ? ", " : "") + R"({"1", FractionBox["x", "2"]})";
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[TextData[{"All values:\n", Cell[BoxData[GridBox[{)" + rows + R"(}]]]}], "Text"])");
    Cell& cell = *notebook->cells.first();
    constexpr FixCoord page = 600 * FixCoordsPerPoint;
    const std::vector<FixCoord> breaks = CellPageBreaks(cell, page, 0);
    ASSERT_GT(breaks.size(), 2u);
    EXPECT_GT(breaks[0], page / 2) << "it begins on the page";
    for (std::size_t i = 1; i < breaks.size(); ++i)
        EXPECT_LT(breaks[i] - breaks[i - 1], page) << "where a row ends";
}

// Those of telephones are twice as high as wide, and plots as large as somebody has drawn them on the screen.
TEST(PrintedPages, ShowPicturesWholeWithTheirWords)
{
    const LiveOwner<Notebook> made = test::makeNotebook("");
    const std::string picture = WriteCellText(*MakePictureCell(Bitmap::create(1000, 3000, false), *made));
    const std::string plot = "GraphicsBox[DiskBox[{0, 0}], Axes -> True, ImageSize -> 900]";
    for (char const* const paper : {"{595, 842}", "{842, 595}"})
        for (std::string const& cell :
             {picture, "Cell[TextData[{\"Words\\n\", " + picture + "}], \"Text\"]",
              "Cell[BoxData[" + plot + "], \"Output\"]",
              "Cell[TextData[{\"Words\", Cell[BoxData[" + plot + "]]}], \"Text\"]"}) {
            SCOPED_TRACE(paper + cell.substr(0, 60));
            const PrintedPages pages(*notebookOf("Notebook[{Cell[\"Words\", \"Text\"], " + cell +
                                                 "}, PrintingOptions -> {\"PageSize\" -> " + paper + "}]"),
                                     PrintedPart::All);
            EXPECT_EQ(pages.pageCount(), 1);
            EXPECT_EQ(pages.firstCutPage(pages.sheets()), 0);
        }
}

// Half of a matrix would be another one.
TEST(PrintedPages, KeepFormulasWhole)
{
    for (std::string const& style : {"DisplayFormula", "DisplayFormulaNumbered"})
        for (int height = 700; height < 880; height += 10) {
            const std::string text = pagesOf(
                "Notebook[{Cell[\"\", \"Text\", CellSize -> {Automatic, " + std::to_string(height) +
                "}], Cell[BoxData[GridBox[{{\"first\"}, {\"2\"}, {\"3\"}, {\"4\"}, {\"last\"}}]], \"" +
                style + "\"]}]");
            const std::size_t first = text.find("first"), last = text.find("last");
            ASSERT_LT(first, last);
            EXPECT_EQ(text.substr(first, last - first).find("end of page"), text.npos) << height;
        }
}

// Each stays with what is above, but all of them together would leave pages nearly empty.
TEST(PrintedPages, AreFullInLongDerivations)
{
    std::minstd_rand random(7);
    for (int round = 0; round < 20; ++round) {
        std::string cells = paragraphs(1 + int(random() % 9));
        if (round % 4 == 0)
            cells += R"(, Cell[BoxData["x"], "Output", CellSize -> {100, 120}])";
        for (auto count = 15 + random() % 30; count > 0; --count)
            cells += R"(, Cell[BoxData[FractionBox["1", "x"]], "DisplayFormula"])";
        const LiveOwner<Notebook> notebook = notebookOf("Notebook[{" + cells + "}]");
        for (Cell& cell : notebook->cells)
            LayoutCell(cell);
        constexpr FixCoord page = 400 * FixCoordsPerPoint;
        const PageBreaks breaks(*notebook, *notebook->cells.last(), page);
        FixCoord top = 0, pageTop = 0;
        for (Cell const& cell : notebook->cells) {
            for (const FixCoord place : breaks.in(cell)) {
                EXPECT_GT(top + place - pageTop, page * 2 / 3) << round << cells;
                pageTop = top + place;
            }
            top += cell.measures.height;
        }
    }
}

TEST(PrintedPages, StandSideBySideWhereTheTextIsWide)
{
    const std::string text = pagesOf(
        R"(Notebook[{Cell[BoxData["x"], "Output", CellSize -> {1000, 20}]}, PageFooters -> {{None, None, None},
           {Cell[TextData[{"part ", CounterBox["HorizontalPage"]}], "Footer"], None, None}},
           PrintingOptions -> {"PrintMultipleHorizontalPages" -> True}])");
    EXPECT_EQ(countOf(text, "end of page"), 2) << text;
    EXPECT_NE(text.find("\"2\""), text.npos);
}

TEST(PrintedPages, TellWhichIsWiderThanThePaper)
{
    const std::string wide =
        R"(Notebook[{Cell["p", "Text"], Cell[BoxData["x"], "Output", CellSize -> {1000, 20}, PageBreakAbove -> True]},
           PrintingStartingPageNumber -> 5)";
    const std::pair<std::string, int> cases[] = {
        {wide + "]", 6},
        {wide + R"(, PrintingOptions -> {"PrintMultipleHorizontalPages" -> True}])", 0},
        {"Notebook[{" + paragraphs(100) + "}]", 0}};
    for (auto const& [text, cut] : cases) {
        const LiveOwner<Notebook> notebook = notebookOf(text);
        const PrintedPages pages(*notebook, PrintedPart::All);
        EXPECT_EQ(pages.firstCutPage(pages.sheets()), cut) << text;
    }
}

// Also in cells that stand inside of the header.
TEST(PrintedPages, HaveTheirNumbersInHeaders)
{
    const std::string text = pagesOf(
        R"(Notebook[{Cell["p"], Cell["p", PageBreakAbove -> True]},
           PageFooters -> {{None, None, None}, {None, None, None}}, PageHeaders -> {{None, None, None},
           {Cell[TextData[{"in ", Cell[BoxData[FractionBox["x", Cell[TextData[{CounterBox["Page"]}]]]]]}]],
            Cell[BoxData[CounterBox["Page"]]], "beside"}}])");
    const std::size_t second = text.find("page 2");
    ASSERT_NE(second, text.npos);
    EXPECT_EQ(countOf(text.substr(0, second), "\"1\""), 2) << text;
    EXPECT_EQ(countOf(text.substr(second), "\"2\""), 2) << text;
}

// Whatever room the margins leave, and however long they are.
TEST(PrintedPages, HaveNoHeadersUponOtherText)
{
    const auto words = [](std::string const& word, int count) {
        std::string all = "Cell[TextData[{";
        for (int i = 0; i < count; ++i) // each is drawn by itself
            all += (i ? ", \"" : "\"") + word + " \", StyleBox[\"" + word + " \", FontWeight -> \"Bold\"]";
        return all + "}]]";
    };
    const std::string header = "{" + words("l", 30) + ", " + words("m", 12) + ", " + words("r", 3) + "}";
    std::istringstream lines(pagesOf(
        "Notebook[{Cell[\"text\", \"Text\"]}, PageFooters -> {{None, None, None}, {None, None, None}}, "
        "PageHeaders -> {" +
        header + ", " + header +
        "}, PageHeaderLines -> {True, True}, "
        "PrintingOptions -> {\"PrintingMargins\" -> {{54, 54}, {54, 30}}}]"));
    double top = 0, lowest = 0;
    std::map<double, std::map<double, char>> rows;
    for (std::string line; std::getline(lines, line);) {
        double x = 0, y = 0;
        char word = 0;
        if (std::sscanf(line.c_str(), "text %lf,%lf \"%c", &x, &y, &word) == 3) {
            if (word == 't')
                top = y;
            else
                rows[y][x] = word;
        } else if (std::sscanf(line.c_str(), "line %*lf,%lf", &y) == 1) {
            lowest = y;
        }
    }
    constexpr double textHeight = 8;
    EXPECT_LT(lowest, top - textHeight);
    ASSERT_GT(rows.size(), 1U);
    EXPECT_LT(rows.rbegin()->first, lowest);
    for (auto const& [y, row] : rows)
        EXPECT_TRUE(std::ranges::is_sorted(row | std::views::values)) << y;
}

TEST(PrintedPages, KnowThoseOfOtherNotebooks)
{
    const test::TemporaryDirectory folder;
    const auto reference = [](std::string const& file) {
        return R"(Cell[TextData[{"see ", CounterBox["Page", {")" + file + R"(", "there"}]}], "Text"])";
    };
    const std::string last = folder.write("long.nb", "Notebook[{" + paragraphs(100) +
                                                         R"(, Cell["a", "Text", CellTags -> "there"], )" +
                                                         reference("short.nb") + "}]");
    const std::string path = folder.write(
        "short.nb", R"(Notebook[{Cell["a", "Text", CellTags -> "there"], )" + reference("long.nb") + "}]");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make(), other = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, path) && ReadNotebookFile(*other, last));
    const int pages = PrintedPages(*other, PrintedPart::All).pageCount();
    ASSERT_GT(pages, 1);
    const std::string text = DrawPrintedPages(*notebook, PrintedPart::All, FileFormat::Text);
    EXPECT_NE(text.find('"' + std::to_string(pages) + '"'), text.npos) << text;
}

TEST(PrintedPages, HaveLinksForReadersOfTheDocument)
{
    test::loadDocuments();
    const std::string list = R"(Cell[TextData[{"See ", ButtonBox["there", BaseStyle -> "Hyperlink",
        ButtonData -> "there"], " on ", CounterBox["Page", "there"], ", not ", CounterBox["Page", "gone"],
        ", and ", ButtonBox["the web", BaseStyle -> "Hyperlink",
        ButtonData -> {URL["https://example.org/(a)b"], None}], ", ",
        Cell[BoxData[GridBox[{{"in", CounterBox["Page", "there"]}}]]]}], "Text"], Cell[BoxData[GridBox[{{
        ButtonBox["a", BaseStyle -> "Hyperlink", ButtonData -> "there"], CounterBox["Page", "there"],
        Cell[TextData[{"b", CounterBox["Page", "there"]}], "Text"]}}]], "Output"], )";
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(list + paragraphs(100) + R"(, Cell["a", "Section", CellTags -> "there"])");
    const std::string document = DrawPrintedPages(*notebook, PrintedPart::All, FileFormat::PDF, {});
    const auto count = [&document](std::string const& words) {
        int found = 0;
        for (std::size_t at = 0; (at = document.find(words, at)) != document.npos; ++at)
            ++found;
        return found;
    };
    EXPECT_EQ(count("/Subtype/Link"), 7);
    EXPECT_EQ(count("/URI(https://example.org/\\(a\\)b)"), 1);
    const std::size_t lastPage = document.rfind("/Type /Page\n"),
                      number = document.rfind('\n', document.rfind(" 0 obj", lastPage)) + 1;
    EXPECT_EQ(count("/Dest[" + document.substr(number, document.find(' ', number) - number) + " 0 R/XYZ"), 6);
    // Other paper has them where its words are.
    const PrintedPages pages(*notebook, PrintedPart::All);
    const Point paper = pages.paper();
    const std::vector<PDFLink> links = pages.links(pages.sheets(), paper),
                               smaller = pages.links(pages.sheets(), {paper.x / 2, paper.y / 2});
    ASSERT_EQ(smaller.size(), links.size());
    EXPECT_NEAR(smaller[0].area.left, links[0].area.left / 2, 0.1);
    EXPECT_NEAR(smaller[0].area.top, links[0].area.top / 2, 0.1);
}

// A table of contents says the same in a window, and in a text made of it.
TEST(PrintedPages, HaveTheirNumbersInWindowsAndTexts)
{
    test::PlainMainLoop loop;
    const test::TemporaryDirectory folder;
    const std::string there = R"(, Cell["a", "Text", CellTags -> "there"])";
    folder.write("other.nb", "Notebook[{" + paragraphs(200) + there + "}]");
    const std::string list = R"(Cell[TextData[{"Pages ", CounterBox["Page", "there"], ", ",
        CounterBox["LastPage"], ", ", CounterBox["Page", {"other.nb", "there"}]}], "Text"])";
    const std::string texts = paragraphs(100) + there;
    const std::string path = folder.write("own.nb", "Notebook[{" + list + ", " + texts + "}]");
    const std::string closed =
        folder.write("closed.nb", "Notebook[{" + texts + R"(, Cell[CellGroupData[{Cell["a", "Section"], )" +
                                      list + "}, Closed]]}]");
    const auto pageCount = [](std::string const& file) {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        EXPECT_TRUE(ReadNotebookFile(*notebook, file));
        return std::to_string(PrintedPages(*notebook, PrintedPart::All).pageCount());
    };
    const std::string own = pageCount(path),
                      numbers = "Pages " + own + ", " + own + ", " + pageCount(folder / "other.nb");

    const LiveOwner<Notebook> shown = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*shown, path));
    Cell& contents = *shown->cells.first();
    EXPECT_TRUE(loop.runUntil([&] {
        ValidateCell(contents);
        return ToUTF8(TextOfCell(contents)) == numbers;
    })) << ToUTF8(TextOfCell(contents))
        << numbers;

    ASSERT_EQ(pageCount(closed), own);
    for (std::string const& file : {path, closed}) {
        const LiveOwner<Notebook> saved = LiveOwner<Notebook>::make();
        ASSERT_TRUE(ReadNotebookFile(*saved, file));
        const std::string text = folder / "own.txt";
        ASSERT_TRUE(SaveNotebookInForm(*saved, text, ClipboardFormat::PlainText));
        EXPECT_NE(ReadFileText(text).text.find(numbers), std::string::npos) << numbers;
    }
}

// Each of a long row refers to the next one, and the last to the first.
TEST(PrintedPages, AreCountedOnlyInNotebooksThatAreReferredTo)
{
    const test::TemporaryDirectory folder;
    constexpr int chapters = 90;
    std::string last;
    for (int i = 0; i < chapters; ++i)
        last = folder.write(std::to_string(i) + ".nb",
                            R"(Notebook[{Cell["a", "Text", CellTags -> "chapter"], Cell[TextData[{"see page ",
                        CounterBox["Page", {")" +
                                std::to_string((i + 1) % chapters) +
                                R"(.nb", "chapter"}]}], "Text"]}, PrintingStartingPageNumber -> )" +
                                std::to_string(100 + i) + "]");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, last));
    const std::string text = DrawPrintedPages(*notebook, PrintedPart::All, FileFormat::Text);
    EXPECT_NE(text.find("\"100\""), text.npos) << text;
    EXPECT_FALSE(TagsWithoutCell().contains("chapter"));
}

TEST(PrintedPages, EndOnPaperOfAnySize)
{
    for (char const* const options :
         {"PageSize -> {1, 1}", "PageSize -> {0, -5}", "PrintingMargins -> {{9999, 9999}, {9999, 9999}}",
          "Magnification -> 0"}) {
        const std::string text =
            pagesOf("Notebook[{" + paragraphs(3) + "}, PrintingOptions -> {" + std::string(options) + "}]");
        EXPECT_NE(text.find("Paragraph 3"), text.npos) << options;
    }
}

TEST(PrintedPages, BecomeADocumentThatOthersRead)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook((R"(Cell["Its own name", "Title"], )" + paragraphs(100) +
                            R"(, Cell[BoxData[RowBox[{UnderoverscriptBox["\:2211", "i", "n"], "=", )" +
                            R"(RowBox[{SubsuperscriptBox["\:222b", "a", "b"], "x"}]}]], "DisplayFormula"])")
                               .c_str());
    const int pages = PrintedPages(*notebook, PrintedPart::All).pageCount();
    const std::string path = testing::TempDir() + "printed.PDF";
    ASSERT_TRUE(PrintNotebookToFile(*notebook, PrintedPart::All, path));
    const std::string text = outputOf("pdftotext -layout '" + path + "' -");
    EXPECT_EQ(countOf(text, "Paragraph"), 100);
    EXPECT_EQ(countOf(text, "\f"), pages);
    for (char const* const sign : {"∑", "∫"})
        EXPECT_EQ(countOf(text, sign), 1) << sign;
    EXPECT_EQ(countOf(outputOf("pdfinfo '" + path + "'"), "Its own name"), 1);
    std::filesystem::remove(path);
    EXPECT_FALSE(PrintNotebookToFile(*notebook, PrintedPart::All, "/nowhere/at/all.pdf"));
}

TEST(PrintedPages, LetTheUserGoOnWhileThePrintSystemIsSilent)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(1));
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    const std::string path = testing::TempDir() + "silent-printers";
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    std::filesystem::remove(path);
    const int server = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(server, reinterpret_cast<sockaddr const*>(&address), sizeof address), 0);
    ASSERT_EQ(listen(server, 9), 0);
    setenv("CUPS_SERVER", path.c_str(), 1);
    {
        const TimeLimitScope limit(std::chrono::milliseconds(300));
        EXPECT_FALSE(PrintNotebook(*notebook, PrintedPart::All, PrintDialogUse::None));
        EXPECT_TRUE(limit.hasInterrupted());
    }
    close(server);
    std::filesystem::remove(path);
}

// Without a printer the pages go into a file in the user's folder.
TEST(PrintedPages, AreInTheFileAsAWholeOrNotAtAll)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(paragraphs(3));
    setenv("CUPS_SERVER", "/nowhere", 1);
    const std::filesystem::path home = testing::TempDir() + "printing-home", file = home / "Print.pdf";
    std::filesystem::create_directory(home);
    char const* const given = std::getenv("HOME");
    const std::string homeBefore = given ? given : "";
    setenv("HOME", home.c_str(), 1);
    EXPECT_TRUE(PrintNotebook(*notebook, PrintedPart::All, PrintDialogUse::None));
    const std::string printed = test::readFile(file);
    EXPECT_TRUE(printed.starts_with("%PDF"));
    {
        const test::FullDisk limit(1000);
        ClearErrorDialogState();
        EXPECT_FALSE(PrintNotebook(*notebook, PrintedPart::All, PrintDialogUse::None));
        EXPECT_NE(GetLastError().text.find(file), std::string::npos);
        ClearErrorDialogState();
        EXPECT_FALSE(PrintNotebookToFile(*notebook, PrintedPart::All, file));
        EXPECT_NE(GetLastError().text.find(file), std::string::npos);
    }
    EXPECT_EQ(test::readFile(file), printed);
    {
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        notebook->filePath = file; // the name that is chosen for the pages
        EXPECT_FALSE(PrintNotebook(*notebook, PrintedPart::All, PrintDialogUse::None));
        EXPECT_EQ(GetLastError().number, int(TextResource::saveTargetIsOpen));
        notebook->filePath.clear();
    }
    notebook->setOwnStyle(SetCellStyleInt(notebook->ownStyle(), PrintingCopies, 2 * FixCoordsPerPoint));
    EXPECT_TRUE(PrintNotebook(*notebook, PrintedPart::All, PrintDialogUse::None));
    EXPECT_EQ(countOf(outputOf("pdftotext '" + file.string() + "' -"), "Paragraph"), 6);
    setenv("HOME", homeBefore.c_str(), 1);
    std::filesystem::remove_all(home);
}
