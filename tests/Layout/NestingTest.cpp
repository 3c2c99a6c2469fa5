// The time of a layout grows with the number of boxes, however deep they are nested.
#include "Boxes/FormatPass.h"
#include "Support/BoxText.h"
#include "Support/Patience.h"

#include <gtest/gtest.h>

namespace {

std::string nested(std::string const& box, std::string const& other, int levels)
{
    std::string text = R"(RowBox[{"a", "+", "b", "+", "c"}])";
    for (; levels > 0; --levels) {
        std::string around = levels % 2 ? box : other;
        text = around.replace(around.find('@'), 1, text);
    }
    return text;
}

double secondsToLayOut(std::string const& text)
{
    BoxSlot box = test::boxFromText(text);
    FormatPass info;
    info.setFormatWidth(100 * FixCoordsPerPoint);
    return test::secondsOfWork([&] { box->format(box, DefaultSheetStyle(), 0, &info); });
}

// Were a level to double the time, 40 of them would take for ever.
TEST(Nesting, CostsNoMoreThanItsBoxes)
{
    constexpr char const* boxes[] = {
        R"(UnderoverscriptBox[@, "\[RightArrow]", "averylongtext"])",
        R"(OverscriptBox[OverscriptBox[@, "\[RightArrow]"], "averylongtext"])",
        R"(OverscriptBox["\[RightArrow]", @])",
        R"(GridBox[{{@, "x"}}, ColumnWidths -> Fit])",
        R"(GridBox[{{@, "x"}}])",
        R"(GridBox[{{@, "\[LeftSpanMarker]"}, {"x", "y"}}, ColumnWidths -> 5])",
        R"(PaneBox[@, ImageSize -> {100, 100}, ImageSizeAction -> "ResizeToFit"])",
        R"(PaneBox[@, ImageSize -> {100, 100}, ImageSizeAction -> "ShrinkToFit"])",
        R"(PaneBox[GridBox[{{@, "x"}}, ColumnWidths -> Fit], ImageSize -> {100, Automatic}, ImageSizeAction -> "ResizeToFit"])",
        R"(FractionBox[@, "x"])",
        R"-(SqrtBox[RowBox[{"(", @, ")"}]])-",
        R"(FrameBox[@])",
        // Lines that are broken on every level.
        R"(FrameBox[RowBox[{"averylongname", "+", @, "+", "anotherlongname"}]])",
        R"-(RowBox[{"f", "[", RowBox[{"averylongname", ",", @, ",", "anotherlongname"}], "]"}])-",
        R"(GridBox[{{RowBox[{"averylongname", "+", @, "+", "anotherlongname"}], "x"}}])",
        R"(StyleBox[RowBox[{"averylongname", "+", @, "+", "anotherlongname"}], FontSize -> 9])",
    };
    for (char const* const box : boxes)
        EXPECT_LT(secondsToLayOut(nested(box, box, 40)), 5) << box;

    // Formulas that look for another form, in turns with what looks for a width.
    constexpr char const* formulas[] = {R"(FractionBox[@, "x"])", R"(SqrtBox[RowBox[{"1", "+", @}]])"};
    constexpr char const* others[] = {
        R"(GridBox[{{@, "x"}}, ColumnWidths -> Automatic])",
        R"(GridBox[{{@, "x"}}, ColumnWidths -> Fit])",
        R"(PaneBox[@, ImageSize -> {30, Automatic}])",
        R"(FractionBox[@, "b", MultilineFunction -> LineWrapParts])",
    };
    for (char const* const formula : formulas)
        for (char const* const other : others)
            EXPECT_LT(secondsToLayOut(nested(formula, other, 40)), 5) << formula << " in " << other;
}

}
