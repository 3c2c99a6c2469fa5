// Grids: options that speak of rows and columns, items over several places, edits, selection, page breaks.
#include "BoxEdits.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Expressions/ParseExpr.h"
#include "Layout/Grids/GridBlocks.h"
#include "Layout/Grids/GridBreaks.h"
#include "Layout/Grids/GridMerging.h"
#include "Layout/Grids/GridSpecification.h"
#include "Layout/Grids/TableWords.h"
#include "Support/FirstBox.h"

namespace {

using test::EditCase;
using test::laidOut;
using test::shown;

GridBox& gridIn(BoxSlot const& slot)
{
    EXPECT_TRUE(slot->is(BoxTypeNumber::GridBox));
    return static_cast<GridBox&>(*slot);
}

constexpr char Spanning[] =
    R"(GridBox[{{"a", "\[LeftSpanMarker]", "b"}, {"\[AboveSpanMarker]", "\[BothSpanMarker]", "c"}, {"d", "e", "f"}}])";

TEST(Grid, RepeatsTheBlockOfAList)
{
    const auto entries = [](char const* list, int count) {
        const ExprRef expression = ParseStringToExpr(list);
        const GridSpecification::Entries read(expression.get());
        std::string text;
        for (int i = 0; i < count; ++i)
            text += read.at(i, count) ? read.at(i, count)->text() : "-";
        return text;
    };
    EXPECT_EQ(entries("{a, {b, c}, d}", 6), "abcbcd");
    EXPECT_EQ(entries("{a, {b, c}, d}", 2), "ad");
    EXPECT_EQ(entries("{a, {b, c}, d}", 1), "a");
    EXPECT_EQ(entries("{a, {}, d}", 4), "a--d");
    EXPECT_EQ(entries("{x, y}", 3), "xy-");
}

TEST(Grid, WritesOlderOptionsAsSpecifications)
{
    const auto options = [](std::string const& given) {
        const std::string text = shown(laidOut("GridBox[{{\"a\"}}, " + given + "]").get());
        return text.substr(text.find("}}, ") + 4);
    };
    EXPECT_EQ(options("RowLines -> True"),
              "GridBoxDividers->{Columns->{{False}}, ColumnsIndexed->{}, Rows->{False, {True}, False}, "
              "RowsIndexed->{}}]");
    EXPECT_EQ(options("ColumnWidths -> {0.5, 3}"),
              "GridBoxItemSize->{Columns->{Scaled[0.5], {3}}, ColumnsIndexed->{}, Rows->{{1.}}, "
              "RowsIndexed->{}}]");
    EXPECT_EQ(options("GridBoxFrame -> {\"Rows\" -> {True}}"), "GridBoxFrame->{Rows->{True}}]");
}

// In a text. Brackets and bars make a matrix, and so does a part of a formula.
TEST(Grid, HoldsWordsOutsideOfBrackets)
{
    struct
    {
        char const *before, *behind;
        bool holdsWords;
    } const cases[] = {
        {"", "", true},
        {R"(RowBox[{"A", "=", )", "}]", true},
        {R"x(RowBox[{"(", )x", R"x(, ")"}])x", false},
        {R"(RowBox[{"A", "=", RowBox[{"|", )", R"(, "|"}]}])", false},
        {R"(RowBox[{"{", )", "}]", false},
        {R"(UnderscriptBox["lim", )", "]", false},
        {"StyleBox[", ", Bold]", true},
    };
    for (auto const& [before, behind, holdsWords] : cases) {
        const std::string boxes = before + std::string(R"(GridBox[{{"a", "b"}}])") + behind;
        const BoxSlot whole = laidOut(boxes.c_str());
        Box const* const grid = test::firstBox<Box>(*whole, BoxTypeNumber::GridBox);
        EXPECT_EQ(HoldsWords(*grid, whole->resolvedStyle), holdsWords) << boxes;
    }
    const BoxSlot word = laidOut(R"(RowBox[{"n", ".", "s", "."}])"),
                  power = laidOut(R"(SuperscriptBox["m", "2"])");
    EXPECT_TRUE(IsStyleOfWords(StyleInTableOfWords(word->resolvedStyle, *word)));
    EXPECT_EQ(StyleInTableOfWords(power->resolvedStyle, *power), power->resolvedStyle);
}

TEST(Grid, FindsCompleteBlocksOnly)
{
    const BoxSlot whole = laidOut(Spanning);
    GridSpans const& spans = gridIn(whole).spans();
    ASSERT_EQ(spans.all().size(), 1u);
    EXPECT_EQ(spans.all()[0], (GridBlock{0, 1, 0, 1}));
    EXPECT_FALSE(spans.isCovered(0));
    EXPECT_TRUE(spans.isCovered(4));
    EXPECT_EQ(gridIn(whole).nextRealItem(1), 2);

    const BoxSlot broken = laidOut(R"(GridBox[{{"a", "\[LeftSpanMarker]"}, {"\[AboveSpanMarker]", "b"}}])");
    ASSERT_EQ(gridIn(broken).spans().all().size(), 1u);
    EXPECT_EQ(gridIn(broken).spans().all()[0], (GridBlock{0, 0, 0, 1}));
}

TEST(Grid, EditsItemsRowsAndColumns)
{
    constexpr char Two[] = R"(GridBox[{{"a", "b"}, {"c", "d"}}])";
    const EditCase cases[] = {
        {Two, 1, 2, "\"x\"", {"GridBox[{{x, b}, {c, d}}]", 2, 0}},
        {Two, 1, 2, "", {"GridBox[{{#, b}, {c, d}}]", 1, 1}},
        {Two, 2, 3, "", {"GridBox[{{a, b}, {c, d}}]", 2, 0}},
        {R"(GridBox[{{"#", "#"}, {"c", "d"}}])", 1, 2, "", {"GridBox[{{c, d}}]", 1, 0}},
        {R"(GridBox[{{"#", "b"}, {"#", "d"}}])", 1, 2, "", {"GridBox[{{b}, {d}}]", 1, 0}},
        {R"(GridBox[{{"a"}, {"#"}}])", 3, 4, "", {"<a>", 0, 0}},
        // Over several items.
        {Two, 1, 4, "\"x\"", {"GridBox[{{x, #}, {c, d}}]", 2, 0}},
        {Two, 1, 4, "", {"GridBox[{{c, d}}]", 1, 0}},
        {Two, 1, 4, R"(GridBox[{{"x"}, {"y"}}])", {"GridBox[{{a, b}, {c, d}}]", 4, 0}},
        {Two, 1, 8, R"(GridBox[{{"x", "y"}}])", {"GridBox[{{x, y}}]", 4, 0}},
        // Outside, or all of it: the boxes around the grid see to that.
        {Two, 0, 9, "", {"<>", 0, 0}},
    };
    test::checkEdits(cases);
}

TEST(Grid, KeepsSpansWhole)
{
    // Without their item the markers go; with it they stay.
    BoxSlot slot = laidOut(Spanning);
    CharacterRange selected;
    GridReplacement(slot, nullptr).replace({0, 0, 0, 2}, nullptr, selected);
    EXPECT_EQ(shown(slot.get()), "GridBox[{{#, #, c}, {d, e, f}}]");

    slot = laidOut(Spanning);
    GridReplacement(slot, nullptr).replace({1, 1, 0, 2}, nullptr, selected);
    EXPECT_EQ(gridIn(slot).spans().all()[0], (GridBlock{0, 0, 0, 1}));

    slot = laidOut(Spanning);
    CharacterRange place = {1, 0};
    slot = GridBoxAddRowOrColumn(gridIn(slot), place, GridAxis::Columns, {});
    EXPECT_EQ(gridIn(slot).columnCount(), 4);
    slot = laidOut(Spanning);
    place = {2, 0};
    slot = GridBoxAddRowOrColumn(gridIn(slot), place, GridAxis::Columns, {});
    EXPECT_EQ(gridIn(slot).spans().all()[0], (GridBlock{0, 1, 0, 2}));
    EXPECT_EQ(CheckBoxTree(*slot, BoxState::LaidOut), "");
}

TEST(Grid, MergesAndSplitsItems)
{
    BoxSlot slot = laidOut(R"(GridBox[{{"a", "b", "x"}, {"#", "c", "y"}}])");
    const GridBlock block = {0, 1, 0, 1};
    CharacterRange selected;
    GridReplacement(slot, nullptr).replace(block, MergeGridItems(gridIn(slot), block), selected);
    ASSERT_EQ(gridIn(slot).spans().all().size(), 1u);
    EXPECT_EQ(gridIn(slot).spans().all()[0], block);
    EXPECT_EQ(shown(slot->child(0)), "RowBox[{RowBox[{a,  , b}], \\n, c}]");

    FormatBox(slot, GetBaseCellStyle());
    GridReplacement(slot, nullptr).replace(block, SplitGridItem(gridIn(slot), 0), selected);
    EXPECT_TRUE(gridIn(slot).spans().all().empty());
    EXPECT_EQ(shown(slot->child(4)), "#");
}

// An edit that changes no size is done in place; the result is the layout that a new grid has.
TEST(Grid, LaysOutOneItemAsAllOfThem)
{
    const auto dump = [](GridBox const& grid) {
        std::string text;
        for (int i = 0; i < grid.childCount(); ++i)
            text += std::to_string(grid.pointOffsetToChild(i).x) + "," +
                    std::to_string(grid.pointOffsetToChild(i).y) + "@" +
                    std::to_string(grid.characterOffsetToChild(i)) + " ";
        return text + std::to_string(grid.width) + "x" + std::to_string(grid.ascent) + "+" +
               std::to_string(grid.descent) + " " + std::to_string(grid.characterCount);
    };
    for (char const* const inserted : {"\"i\"", "\"wide\"", "FractionBox[\"p\", \"q\"]"}) {
        for (const int item : {0, 3}) {
            BoxSlot slot = laidOut(R"(GridBox[{{"a", "bcd"}, {"efg", "h"}, {"x", "y"}}])");
            GridBox& grid = gridIn(slot);
            EditReport update({}, nullptr);
            CharacterRange selected;
            BoxSlot replacement = laidOut(inserted);
            const int start = grid.characterOffsetToChild(item);
            ASSERT_TRUE(grid.replace(slot, start, start + 1, replacement, selected, &update));
            EXPECT_EQ(update.valid == LineSizeKept, std::string_view(inserted) == "\"i\"");
            FormatBox(slot, GetBaseCellStyle());
            const std::string inPlace = dump(grid);
            slot->setNeedsFormatRecursive();
            FormatBox(slot, GetBaseCellStyle());
            EXPECT_EQ(inPlace, dump(grid)) << inserted << " in " << item;
        }
    }
}

TEST(Grid, SelectsBlocksOfWholeItems)
{
    const BoxSlot slot = laidOut(Spanning);
    GridBox const& grid = gridIn(slot);
    const auto adjusted = [&](int left, int right, RetryAction action = RetryNearest) {
        Selection selection;
        selection.segments.set(left, right);
        selection.retryAction = action;
        for (int step = 0; step < 5; ++step) {
            selection.isChanged = false;
            grid.adjustSelection(selection, 0);
            if (!selection.isChanged)
                break;
        }
        return CharacterRange{selection.left(), selection.right() - selection.left()};
    };
    const auto from = [&](int item) { return grid.characterOffsetToChild(item); };
    const auto block = [&](int first, int last) {
        return CharacterRange{from(first), from(last) + 1 - from(first)};
    };
    EXPECT_EQ(adjusted(from(6), from(7) + 1), block(6, 7));
    EXPECT_EQ(adjusted(from(5), from(6)), block(0, 8));
    EXPECT_EQ(adjusted(from(2), from(5)), block(2, 5));
    // No caret in a place that another item covers.
    EXPECT_EQ(adjusted(from(1), from(1), RetryCaretForward), (CharacterRange{from(2), 0}));
    EXPECT_EQ(adjusted(from(4), from(4), RetryCaretBack), (CharacterRange{from(0) + 1, 0}));
    EXPECT_EQ(adjusted(from(1), from(1)), block(0, 0));
}

TEST(Grid, IsCutBetweenRowsThatNothingCrosses)
{
    const BoxSlot slot = laidOut(Spanning);
    GridBox const& grid = gridIn(slot);
    const std::vector<FixCoord> places = GridBreakPositions(grid, 0);
    ASSERT_EQ(places.size(), 2u);
    EXPECT_EQ(places[0], -grid.ascent);
    EXPECT_GT(places[1], grid.rows()[1].bottom());
    EXPECT_LT(places[1], grid.rows()[2].top);

    const BreakList merged = MergeLineBreaks({{0, 10, 20, 30}, 40}, {{0, 15, 20}, 25});
    EXPECT_EQ(merged.places, (std::vector<FixCoord>{0, 20, 30}));
}

TEST(Grid, FindsTheItemThatAPointBelongsTo)
{
    const BoxSlot slot = laidOut(Spanning);
    GridBox const& grid = gridIn(slot);
    ChildOffsets place;
    GridRow const& second = grid.rows()[1];
    EXPECT_EQ(grid.closestChild({grid.columns()[1].left, second.top}, place), 0);
    EXPECT_EQ(grid.closestChild({1 << 20, 1 << 20}, place), 8);
    EXPECT_EQ(place.characters, grid.characterOffsetToChild(8));
}

}
