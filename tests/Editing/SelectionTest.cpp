#include "Editing/Selection.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/FormatPass.h"
#include "Boxes/HitTest.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

namespace {

SelectionSegments segments(std::initializer_list<SelectionSegment> all)
{
    SelectionSegments made;
    made.clear();
    for (SelectionSegment const& each : all)
        made.insertAt(made.segmentCount(), each.left, each.right);
    return made;
}

TEST(SelectionSegments, TellHowRangesLieAmongThem)
{
    const SelectionSegments caret(5, 5);
    EXPECT_TRUE(caret.contains(5, 5));
    EXPECT_FALSE(caret.contains(4, 5));
    EXPECT_FALSE(SelectionSegments(5, 8).intersects(3, 5));
    EXPECT_TRUE(SelectionSegments(4, 8).intersects(3, 5));

    EXPECT_FALSE(SelectionSegments(2, 9).isStrictlyWithin(2, 9));
    EXPECT_TRUE(SelectionSegments(3, 9).isStrictlyWithin(2, 9));
    EXPECT_FALSE(SelectionSegments(2, 2).isStrictlyWithin(2, 9));
    EXPECT_TRUE(SelectionSegments(3, 3).isStrictlyWithin(2, 9));
}

TEST(SelectionSegments, MoveWithTheTextAroundThem)
{
    using enum SelectionMap::Match;
    using enum SelectionMap::Rule;
    const auto moved = [](SelectionSegment from, SelectionMap const& entry) {
        SelectionSegments made(from.left, from.right);
        made.adjust({&entry, 1});
        return made;
    };
    const SelectionMap behind(10, 3), shrunk(4, 8, 0, -4, FromLeft, FromRight, Collapse);
    EXPECT_EQ(moved({12, 15}, behind), SelectionSegments(15, 18));
    EXPECT_EQ(moved({8, 11}, behind), SelectionSegments(8, 11));
    EXPECT_EQ(moved({10, 10}, behind), SelectionSegments(13, 13));
    EXPECT_EQ(moved({2, 6}, shrunk), SelectionSegments(2, 4));
    EXPECT_EQ(moved({6, 12}, shrunk), SelectionSegments(4, 8));
    EXPECT_EQ(moved({1, 2}, shrunk), SelectionSegments(1, 2));
    EXPECT_EQ(moved({3, 9}, {4, 8, 0, 2, FromLeft, FromRight, Contains}), SelectionSegments(3, 11));
}

TEST(SelectionSegments, JoinAndToggle)
{
    SelectionSegments joined = segments({{2, 4}, {6, 8}, {12, 14}});
    joined.include(4, 6);
    EXPECT_EQ(joined, segments({{2, 8}, {12, 14}}));

    const auto toggled = [](SelectionSegment a, SelectionSegment b) {
        SelectionSegments both(a.left, a.right);
        both.toggle(SelectionSegments(b.left, b.right));
        return both;
    };
    EXPECT_EQ(toggled({2, 5}, {3, 4}), segments({{2, 3}, {4, 5}}));
    EXPECT_EQ(toggled({2, 5}, {2, 5}), segments({}));
    EXPECT_EQ(toggled({2, 5}, {5, 7}), segments({{2, 7}}));
}

TEST(Selection, NamesACaretInTwoWays)
{
    Selection selection;
    selection.setCaret(7);
    selection.normalizeCaret(CursorLeft, false);
    EXPECT_EQ(selection.left(), 8);
    selection.normalizeCaret(CursorRight, false);
    EXPECT_EQ(selection.left(), 7);
    selection.setRange(3, 5);
    selection.normalizeCaret(CursorLeft, false);
    EXPECT_EQ(selection.type, Rectangle);
    EXPECT_EQ(selection.left(), 3);
}

// A sum over several lines.
class BrokenSelectionTest : public testing::Test
{
protected:
    BrokenSelectionTest()
    {
        root = MakeBoxDataBox(TokenizeAndCreate(u"a+b+c+d+e+f+g+h+i+j+k+l+m+n"));
        FormatPass info;
        info.setFormatWidth(PointsToFixCoord(110));
        root->format(root, DefaultSheetStyle(), 0, &info);
        selection.reset(root.get(), nullptr);
    }

    std::span<BrokenLine const> lines() const
    {
        return static_cast<LineWrapBox const&>(*root->child(0)).lines();
    }
    void click(Point point)
    {
        HitTest info(point, root.get());
        selection.type = SelectNone;
        root->selectAtPoint(point, 0, selection, info);
        selection.restructureAndCompute(RetryNearest);
    }

    BoxSlot root;
    Selection selection;
};

TEST_F(BrokenSelectionTest, ShowsOnEachLineThatItTakesIn)
{
    ASSERT_GE(lines().size(), 3u);
    const int first = lines()[0].characterCount, second = first + lines()[1].characterCount;
    selection.setRange(0, 3);
    selection.restructureAndCompute(RetryNearest);
    EXPECT_EQ(selection.type, Rectangle);
    selection.setRange(1, first + 1);
    selection.restructureAndCompute(RetryNearest);
    EXPECT_EQ(selection.type, Rectangle2);
    EXPECT_GT(selection.screenRects[2].bottom, selection.screenRects[0].bottom);
    for (auto const& [start, end] : {std::pair(1, second + 1), std::pair(0, root->characterCount)}) {
        selection.setRange(start, end);
        selection.restructureAndCompute(RetryNearest);
        EXPECT_EQ(selection.type, Rectangle3);
    }
}

TEST_F(BrokenSelectionTest, StandsWhereItWasClicked)
{
    const int first = lines()[0].characterCount;
    const FixCoord secondLine = root->ascent + lines()[1].advance;
    click({lines()[1].left - FixCoordsPerPoint, secondLine});
    EXPECT_EQ(selection.left(), first);
    EXPECT_EQ(selection.sideOfLine, Selection::NextLineStart);
    EXPECT_GT(selection.screenRects[0].top, root->ascent);

    click({lines()[0].right + 5 * FixCoordsPerPoint, root->ascent});
    EXPECT_EQ(selection.left(), first);
    EXPECT_EQ(selection.sideOfLine, Selection::PreviousLineEnd);
    EXPECT_LT(selection.screenRects[0].top, root->ascent);
}

TEST_F(BrokenSelectionTest, StaysInTheContent)
{
    const int length = root->characterCount;
    selection.setCaret(length + 3);
    selection.restructureAndCompute(RetryNearest);
    EXPECT_EQ(selection.left(), length);
    EXPECT_EQ(selection.limit, Selection::Limit::End);
    selection.segments.set(5, 2);
    selection.type = Rectangle;
    selection.restructureAndCompute(RetryNearest);
    EXPECT_EQ(selection.left(), 2);
    EXPECT_EQ(selection.right(), 5);
}

}
