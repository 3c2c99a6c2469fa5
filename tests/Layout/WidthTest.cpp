#include "Boxes/BoxDataBox.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxDump.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/BoxText.h"

#include <array>
#include <gtest/gtest.h>

namespace {

BoxSlot contentOf(char const* text)
{
    return MakeBoxDataBox(test::boxFromText(text));
}

std::string laidOut(BoxSlot& root, int width)
{
    FormatPass info;
    info.setFormatWidth(width * FixCoordsPerPoint);
    root->format(root, DefaultSheetStyle(), 0, &info);
    return DumpBoxTree(*root);
}

// A window that changes its width leaves no traces in what it shows.
TEST(LineWidth, GivesTheSameLinesWhateverItWasBefore)
{
    constexpr char const* formulas[] = {
        R"(RowBox[{"a", "+", FractionBox[RowBox[{"b", "+", "c", "+", "d", "+", "e", "+", "f"}], "2"], "\n", "x"}])",
        R"(RowBox[{"f", "[", RowBox[{"averylongname", ",", SqrtBox[RowBox[{"b", "+", FractionBox["1", "c"]}]]}], "]"}])",
    };
    for (char const* const formula : formulas) {
        BoxSlot root = contentOf(formula);
        for (const int width : {500, 60, 90, 40, 60, 500}) {
            BoxSlot fresh = contentOf(formula);
            EXPECT_EQ(laidOut(root, width), laidOut(fresh, width)) << width << " for " << formula;
        }
    }
}

// Ticks of a graphic, notebooks that are shown small and paper have formulas of the same shape.
TEST(FontSize, ChangesNothingButTheSize)
{
    constexpr char const* formulas[] = {
        R"(FractionBox["x", RowBox[{"y", "+", "1"}]])",
        R"(SqrtBox[SuperscriptBox["x", "2"]])",
        R"(RadicalBox[FractionBox["a", "b"], "3"])",
        R"(UnderoverscriptBox["\[NArySummation]", RowBox[{"i", "=", "1"}], "n"])",
        R"x(RowBox[{"(", FractionBox["a", "b"], ")", OverscriptBox["x", "^"], OverscriptBox["x", "_"]}])x",
    };
    const auto extent = [](char const* formula, int size) {
        CellStyle* const style = SetCellStyleInt(DefaultSheetStyle("DisplayFormula", "TraditionalForm"),
                                                 StyleOption::ScriptMinSize, 0);
        BoxSlot box = test::boxFromText(formula);
        FormatBox(box, CellStyleWithFont(style, SetFontSize(style->font, size * FixCoordsPerPoint)));
        return std::array<double, 3>{box->width / double(size), box->ascent / double(size),
                                     box->descent / double(size)};
    };
    for (char const* const formula : formulas) {
        const auto small = extent(formula, 8), large = extent(formula, 80);
        for (std::size_t i = 0; i < small.size(); ++i)
            EXPECT_NEAR(small[i], large[i], 0.03 * FixCoordsPerPoint) << i << " of " << formula;
    }
}
}
