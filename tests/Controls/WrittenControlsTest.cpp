#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Options/GlobalStyles.h"
#include "Support/BoxText.h"

TEST(Controls, AreWrittenAsTheyWereReadAndLaidOutInOrder)
{
    constexpr char const* controls[] = {
        R"(SliderBox[0.5])",
        R"(SliderBox[Dynamic[x], {0, 10, 1}, Enabled -> False])",
        R"(Slider2DBox[{0.5, 0.5}])",
        R"(Slider2DBox[Dynamic[p], {{0, 0}, {2, 2}}])",
        R"(ProgressIndicatorBox[3])",
        R"(ProgressIndicatorBox[3, {0, 10}])",
        R"(AnimatorBox[0.5])",
        R"(AnimatorBox[Dynamic[x], {0, 10}, AnimationRunning -> False])",
        R"(CheckboxBox[True])",
        R"(OpenerBox[False])",
        R"(RadioButtonBox[1, {1}])",
        R"(ColorSetterBox[RGBColor[1, 0, 0]])",
        R"(ColorSetterBox[Dynamic[c], "Palette"])",
        R"(LocatorPaneBox[{0.5, 0.5}, "a"])",
        R"(LocatorPaneBox[Dynamic[p], "a", {{0, 0}, {2, 2}}])",
        R"(LocatorPaneBox[{0.5, 0.5}, StyleBox["a", FontSize -> 30]])",
        R"(InputFieldBox[Dynamic[x], Number])",
        R"(PopupMenuBox[1, {1 -> StyleBox["a", FontSize -> 30]}])",
        R"(PaneSelectorBox[{True -> "a"}, False, StyleBox["b", FontSize -> 1]])",
        R"(TabViewBox[{{1, StyleBox["a", FontSize -> 30] -> "b"}}, 1])",
    };
    for (std::string const control : controls) {
        BoxSlot box = BoxFromExpression(ParseStringToExpr(control).get());
        const std::string expected = ExprToString(ParseStringToExpr(control).get());
        EXPECT_EQ(test::expressionText(*box), expected);
        EXPECT_EQ(test::expressionText(*box->clone()), expected) << "a copy";
        FormatBox(box, GetBaseCellStyle());
        EXPECT_EQ(CheckBoxTree(*box, BoxState::LaidOut), "") << control;
    }
}

TEST(Controls, WithRangesThatAreNoneAreErrorsThatKeepTheirText)
{
    for (std::string const head : {"SliderBox", "AnimatorBox", "ProgressIndicatorBox"})
        for (std::string const range : {"10", "x", "\"a\"", "{}", "{1, 2, 3, 4, 5}"}) {
            const ExprRef control = ParseStringToExpr(head + "[0.5, " + range + "]");
            const BoxSlot box = BoxFromExpression(control.get());
            ASSERT_TRUE(box);
            EXPECT_EQ(test::expressionText(*box), ExprToString(control.get()));
        }
}

TEST(Controls, ThatAreDynamicShowTheirValueUnlessTheyAreNestedTooDeep)
{
    constexpr std::pair<char const*, bool> limits[] = {{"256", true}, {"Infinity", true}, {"-1", false}};
    for (auto const& [limit, isShown] : limits) {
        const std::string text = "DynamicBox[x, RecursionLimit -> " + std::string(limit) + "]";
        BoxSlot box = BoxFromExpression(ParseStringToExpr(text).get());
        FormatBox(box, GetBaseCellStyle());
        EXPECT_EQ(test::expressionText(*box->child(0)) == "Dynamic[x]", isShown) << limit;
    }
}
