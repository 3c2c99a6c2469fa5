#include "Boxes/BoxDataBox.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Inspection/BoxDump.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

namespace {

BoxSlot contentOf(char const* text)
{
    return MakeBoxDataBox(test::boxFromText(text));
}

std::string laidOut(BoxSlot& root, int width)
{
    FormatInfo info;
    info.setFormatWidth(width * FixCoordsPerPoint);
    root->format(root, DefaultSheetStyle(), 0, &info);
    return DumpBoxTree(*root);
}

// A window that changes its width leaves no traces in what it shows.
TEST(LineWidth, GivesTheSameLinesWhateverItWasBefore)
{
    test::loadBoxes();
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

}
