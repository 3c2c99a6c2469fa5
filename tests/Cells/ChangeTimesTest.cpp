#include "Cells/ChangeTimes.h"

#include "Options/StyleOptionNumbers.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

TEST(ChangeTimes, JoinChangesThatFollowClosely)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        "Cell[\"a\", \"Text\", TrackCellChangeTimes -> True, CellChangeTimeMergeInterval -> 60], "
        "Cell[\"b\", \"Text\", CellChangeTimes -> {5.}]");
    Cell& tracked = *notebook->cells.first();
    const auto timesAfter = [&](Cell& cell, double now) {
        RecordChangeTimeOfCell(cell, now);
        return GetCellStyleExpr(cell.ownStyle(), StyleOption::CellChangeTimes)->debugPrint();
    };
    EXPECT_EQ(timesAfter(tracked, 1000), "List[1000.]");
    EXPECT_EQ(timesAfter(tracked, 1060), "List[List[1000., 1060.]]");
    EXPECT_EQ(timesAfter(tracked, 1070), "List[List[1000., 1070.]]");
    EXPECT_EQ(timesAfter(tracked, 1131), "List[List[1000., 1070.], 1131.]");

    Cell& other = *notebook->cells.last();
    EXPECT_TRUE(RecordChangeTimeOfCell(other, 1000)) << "nothing is noted there, and what was goes";
    EXPECT_FALSE(CellStyleSetsOption(other.ownStyle(), StyleOption::CellChangeTimes));
    EXPECT_FALSE(RecordChangeTimeOfCell(other, 1000));
}
