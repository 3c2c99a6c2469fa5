#include "Boxes/Tokens/NumberBox.h"

#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/ShownNumber.h"
#include "Editing/Selection.h"
#include "Editing/TreeText.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <gtest/gtest.h>

namespace {

std::string shown(std::string_view number, int precision = 6)
{
    const ShownNumber result = ShowNumber(FromUTF8(number), precision);
    return ToUTF8(result.digits) + (result.exponent ? " e" + std::to_string(result.exponent) : "");
}

TEST(ShownNumber, RoundsToTheDigitsThatAreCertain)
{
    struct Case
    {
        char const* written;
        char const* shown;
    };
    constexpr Case cases[] = {
        {"1.5`10*^3", "1500.000000"},
        {"1.5*^20", "1.5 e20"},
        {"1.5*^-20", "1.5 e-20"},
        {"123.456789`", "123.457"},
        {"0.000123`", "0.000123"},
        {"9.99`2", "10."},
        {"0.00099999999`", "0.001"},
        {"100.`", "100."},
        {"1234567.`", "1.23457 e6"},
        {"1234.5`2", "1.2 e3"},
        {"123.456``3", "123.456"},
        {"0.5`0.1", "0. e-1"},
        {"0.`", "0."},
        {"5.*^7", "5. e7"},
        {"2^^101", "2^^101"},
        {"16^^ff.8`5", "16^^ff.8`5"},
        {"1*^99999999999999999999", "1*^99999999999999999999"},
    };
    for (Case const& each : cases)
        EXPECT_EQ(shown(each.written), each.shown) << each.written;
    EXPECT_EQ(shown("1.23456`", 3), "1.23");
    EXPECT_EQ(shown("1.23456`", 0), "1.");
    EXPECT_EQ(shown("1`200000"), "1`200000");
}

CellStyle* styleWithMarks(bool showsMarks)
{
    return SetCellStyleBool(GetBaseCellStyle(), StyleOption::NumberMarks, showsMarks);
}

TEST(NumberBox, ChangesPlacesWithItsTokenAndKeepsTheSelection)
{
    BoxSlot box = BasicBox::create(u"1.5`3*^20", MarkedNumberLexicalClass, styleWithMarks(false));
    ASSERT_TRUE(box->is(BoxTypeNumber::NumberBox));
    EXPECT_EQ(test::treeText(*box), "NumberBox{{1.50 \u00D7 SuperscriptBox{10 20}}}");

    // Before the 2 of the exponent.
    Selection selection(box.get(), nullptr);
    const int caret = 4 + 1 + 2 + 1;
    selection.segments.set(caret, caret);
    FormatPass info;
    info.selection = &selection;
    box->format(box, styleWithMarks(true), 0, &info);
    ASSERT_TRUE(box->is(BoxTypeNumber::BasicBox));
    EXPECT_EQ(box->characters(), u"1.5`3*^20");
    EXPECT_EQ(selection.segments.first(), 7);
    box->format(box, styleWithMarks(false), 0, &info);
    EXPECT_TRUE(box->is(BoxTypeNumber::NumberBox));
    EXPECT_EQ(selection.segments.first(), caret);
}

}
