// Where things stand in cells. A fixture NAME.cells holds cases, divided by empty lines: a title behind "=",
// lists of cells behind ":", or of a whole notebook with its options behind "::".
#include "Cells/Layout/CellLayout.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/PageWidths.h"
#include "Files/ReadNotebook.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellGroups.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/Documents.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"

#include <cstdio>
#include <new>
#include <random>

namespace {

std::string points(FixCoord length)
{
    char text[32];
    std::snprintf(text, sizeof text, "%g", double(length) / FixCoordsPerPoint);
    return text;
}

std::string rectText(char const* name, Rect const& rect)
{
    return rect == EmptyRect ? std::string()
                             : "  " + std::string(name) + " " + points(rect.left) + "," + points(rect.top) +
                                   " " + points(rect.width()) + "x" + points(rect.height());
}

std::string layoutText(Cell& cell)
{
    static constexpr char const* places[] = {"left", "right", "bottom", "top", "sign"};
    LayoutCell(cell);
    std::string line = cell.isHidden ? "  . " : "    ";
    line += (cell.styleName ? cell.styleName : "-") + std::string(" ") + points(cell.measures.height);
    line += rectText("content", cell.frame.content) + rectText("frame", cell.frame.border);
    line += rectText("bracket", cell.frame.bracket) + rectText("closed", cell.frame.groupIcon);
    if (const Rect header = cell.frame.header; header != EmptyRect)
        line += rectText("header", header) + " \"" + ToUTF8(CellHeaderLineText(cell)) + "\"";
    for (int place = 0; cell.attached && place < AttachedCells::Count; ++place)
        if (cell.attached->cells[place])
            line += rectText(places[place], cell.attached->rects[place]);
    return line + '\n';
}

std::string layOut(std::string_view notebookText)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make(std::string(notebookText)),
                     ContentOrigin::ofUser());
    std::string dump;
    for (Cell& cell : notebook->cells)
        dump += layoutText(cell);
    return dump;
}

std::string layoutOf(Notebook& notebook)
{
    std::string dump;
    for (Cell& cell : notebook.cells)
        dump += cell.isHidden ? "  hidden\n" : layoutText(cell);
    return dump;
}

class LayoutFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(LayoutFixture, GivesTheExpectedPlaces)
{
    std::string dump;
    const std::string fixture = test::readFile(GetParam());
    for (std::string_view text = fixture; !text.empty();) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        dump += std::string(line) + '\n';
        if (line.starts_with("::"))
            dump += layOut("Notebook[" + std::string(line.substr(2)) + "]");
        else if (line.starts_with(':'))
            dump += layOut("Notebook[{" + std::string(line.substr(1)) + "}]");
    }
    test::expectDump(GetParam(), dump);
}

// What a cell takes from those around it changes with them.
TEST(CellLayout, IsAlwaysThatOfANotebookJustRead)
{
    constexpr char const* steps[] = {"Down",
                                     "Up",
                                     "Down*3",
                                     "Return",
                                     "!OpenCloseGroup",
                                     "!SelectionCloseAllGroups",
                                     "!SelectionOpenAllGroups",
                                     "!Style:\"Section\"",
                                     "!Style:\"Text\"",
                                     "!SelectNextCell",
                                     "!Clear",
                                     "!Undo",
                                     "!CellOpen",
                                     "!ShowCellBracket",
                                     "!ShowGroupOpener"};
    for (unsigned seed = 0; seed < 30; ++seed) {
        std::mt19937 random(seed);
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            R"(Cell["A", "Section"], Cell["text", "Text"], Cell["a", "Subsection"], Cell["text", "Text"],
               Cell["B", "Section"], Cell["framed", "Text", CellFrame->1, CellFrameLabels->{{None, "R"}, {None, None}}])");
        std::string done;
        for (int step = 0; step < 12; ++step) {
            char const* const next = steps[random() % std::size(steps)];
            done += std::string(" ") + next;
            layoutOf(*notebook);
            test::runNotebookSteps(*notebook, next);
            const LiveOwner<Notebook> again = LiveOwner<Notebook>::make();
            ReadNotebookText(*again, CountedRef<StoredText>::make(WriteNotebookText(*notebook)),
                             ContentOrigin::ofUser());
            ASSERT_EQ(layoutOf(*notebook), layoutOf(*again)) << done;
        }
    }
}

// They stand beside the ground that the cell's colours were chosen for.
TEST(CellLayout, LabelsCanBeReadOnThePage)
{
    constexpr RGBColor white = {0xFFFF, 0xFFFF, 0xFFFF}, red = {0xFFFF, 0, 0};
    constexpr std::pair<char const*, RGBColor> cases[] = {
        {"FontColor -> GrayLevel[1], Background -> RGBColor[0, 0, 0.5]", {}},
        {"FontColor -> RGBColor[1, 0, 0], Background -> RGBColor[0, 0, 0.5]", red},
        {"FontColor -> GrayLevel[1]", white}};
    for (auto const& [options, color] : cases) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook("Cell[\"a\", \"Item\", " + std::string(options) + "]");
        Cell& cell = *notebook->cells.first();
        LayoutCell(cell);
        Font const* const label = cell.attached->cells[AttachedCells::Dingbat]->style()->font;
        EXPECT_EQ(label->color, color) << options;
        EXPECT_EQ(label->background, notebook->style()->font->background) << options;
    }
}

TEST(CellLayout, TellsKernelsHowWideOutputMayBe)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook,
                     CountedRef<StoredText>::make(std::string(
                         "Notebook[{Cell[\"a\", \"Text\", CellMargins -> 20]}, Magnification -> 2]")),
                     ContentOrigin::ofUser());
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    const FixCoord room = cell.frame.brackets - 40 * FixCoordsPerPoint;
    EXPECT_EQ(CellWindowTextWidth(cell), room);
    EXPECT_EQ(CellOutputFormPageWidth(cell), room / 2);
}

TEST(CellLayout, DividesOutputOfOneLine)
{
    std::string numbers;
    for (int i = 0; i < 100; ++i)
        numbers += "1.5e-3," + std::string(i == 50, ' ');
    const std::string both = "Cell[OutputFormData[\"" + numbers + "\"], \"Output\"], Cell[OutputFormData[\"" +
                             numbers + "\\n" + numbers + "\"], \"Output\"]";
    const LiveOwner<Notebook> notebook = test::makeNotebook(both);
    Cell &line = *notebook->cells.first(), &picture = *notebook->cells.last();
    const FixCoord room = CellWindowTextWidth(line);
    LayoutCell(line);
    LayoutCell(picture);
    EXPECT_LE(line.measures.contentWidth, room);
    EXPECT_GT(line.measures.contentWidth, room * 3 / 4);
    EXPECT_GT(picture.measures.contentWidth, room) << "its characters stand below each other";
    EXPECT_GT(line.content->pageBreaks().size(), 5U);
}

INSTANTIATE_TEST_SUITE_P(Cells, LayoutFixture, testing::ValuesIn(test::fixtures("Cells", ".cells")),
                         test::fixtureName);

}

namespace {

class TooLarge final : public CellContent
{
public:
    using CellContent::CellContent;
    CellType type() const override { return CellType::Typeset; }
    std::unique_ptr<CellContent> duplicate(Cell& target) const override
    {
        return std::make_unique<TooLarge>(target);
    }
    std::u16string asText(TextUse, ContentSelection const*) const override { return {}; }
    void format(ContentFormat const&) override { throw std::bad_alloc(); }
    FixCoord width() const override { return 0; }
    FixCoord height() const override { return 0; }
    FixCoord baseline() const override { return 0; }
    void draw(Graphics&, Rect const&, ContentSelection const*) const override {}
    void write(StreamOrLink&, WritingOptions const&) const override {}
};

}

TEST(CellLayout, ClosesACellThatMemoryCannotHold)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[\"a\", \"Text\"], Cell[\"b\", \"Text\"]");
    Cell& cell = *notebook->cells.first();
    {
        const CellScope scope(cell);
        cell.content = std::make_unique<TooLarge>(cell);
    }
    LayoutCell(cell);
    EXPECT_TRUE(IsCellValid(cell));
    EXPECT_FALSE(GetCellStyleBool(cell.ownStyle(), StyleOption::CellOpen));
}

TEST(CellLayout, LinesStayAmongEachOtherHoweverFarTheirAlignmentIs)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[{"a", "\n", "b c d"}], "Input", TextAlignment -> 1000000000.],
           Cell[BoxData[{"a", "\n", "b c d"}], "Input", TextAlignment -> Left],
           Cell[BoxData[{"a", "\n", "b c d"}], "Input", TextAlignment -> Right])");
    std::vector<FixCoord> places;
    for (Cell& cell : notebook->cells) {
        LayoutCell(cell);
        const CellScope scope(cell);
        const std::unique_ptr<ContentSelection> first = scope.shown().makeSelection();
        scope.shown().select(*first, 0, 1);
        places.push_back(scope.shown().selectionRect(*first).left);
    }
    EXPECT_EQ(places[0], places[2]);
    EXPECT_NE(places[0], places[1]);
}
