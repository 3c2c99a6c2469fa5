#include "Cells/Layout/CellPages.h"

#include "Cells/CellContent.h"
#include "Cells/Layout/CellLayout.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

// All of it is counted in lines.
TEST(CellPages, BreakBetweenLinesAndLeaveNoneAlone)
{
    struct Case
    {
        char const* what;
        int lines, page, place;
        std::vector<int> breaks;
    };
    const Case cases[] = {
        {"fits on the page", 8, 10, 0, {}},
        {"fits on the rest of the page", 8, 10, 1, {}},
        {"goes on behind the page's end", 12, 10, 3, {7}},
        {"would leave its first line alone", 8, 10, 9, {0}},
        {"would leave its last line alone", 11, 10, 0, {9}},
        {"fills several pages", 35, 10, 0, {10, 20, 30}},
        {"would leave one of few lines alone", 3, 10, 9, {0}},
        {"stands on pages of two lines", 5, 2, 0, {2, 3}},
    };
    for (Case const& row : cases) {
        SCOPED_TRACE(row.what);
        std::string text = "1";
        for (int line = 2; line <= row.lines; ++line)
            text += "\\n" + std::to_string(line);
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            "Cell[OutputFormData[\"" + text + "\"], \"Output\", CellMargins -> 0, FontSize -> 40]");
        Cell& cell = *notebook->cells.first();
        LayoutCell(cell);
        const FixCoord height = cell.content->pageBreaks()[1];
        std::vector<int> breaks;
        for (const FixCoord place : CellPageBreaks(cell, row.page * height + height / 2, row.place * height))
            breaks.push_back((place + height / 2) / height);
        EXPECT_EQ(breaks, row.breaks);
    }
}

TEST(CellPages, CutWhatIsHigherThanAPage)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[\"a\", \"Text\", CellSize -> {100, 250}, CellMargins -> 0]");
    constexpr FixCoord page = 100 * FixCoordsPerPoint;
    const std::vector<FixCoord> breaks = CellPageBreaks(*notebook->cells.first(), page, page / 4);
    EXPECT_EQ(breaks, (std::vector<FixCoord>{page * 3 / 4, page * 7 / 4}));
    EXPECT_TRUE(CellPageBreaks(*notebook->cells.first(), 0, 0).empty())
        << "a page of no height is a usual one";
}
