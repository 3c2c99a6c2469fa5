#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionCounts.h"
#include "Options/CommandNumbers.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

#include <string>

namespace {

class BoxTypesTest : public testing::Test
{
protected:
    static void SetUpTestSuite() { test::loadBoxes(); }

    static std::string typeNamed(char const* name, BoxContext context)
    {
        BoxType const* const type = FindBoxType(name, context);
        return type ? std::to_string(int(type->number)) : "";
    }
};

TEST_F(BoxTypesTest, FindsTypesByNameAndContext)
{
    using enum BoxContext;
    struct Case
    {
        char const* name;
        BoxContext context;
        char const* number;
    };
    constexpr Case cases[] = {
        {"List", Typeset, ""},
        {"List", Graphics2D, "82"},
        {"List", Graphics3D, "90"},
        {"List", Any, "82"},
        {"RowBox", Typeset, "78"},
        {"RowBox", Graphics2D, ""},
        {"StyleBox", Typeset, "4"},
        {"StyleBox", GraphicsRoot, "4"},
        {"GraphicsBox", Typeset, "81"},
        {"GraphicsBox", Graphics2D, ""},
        {"GraphicsBox", GraphicsRoot, "81"},
        {"SliderPaneBox", Typeset, "54"},
        {"SliderPaneBox", Graphics2D, ""},
        {"BoxData", Any, ""},
        {"TextBox", Any, ""},
        {"ErrorBox", Any, ""},
        {"AxesBox", Any, ""},
        {"BasicBox", Any, ""},
        {"CuboidBox", Graphics3D, "93"},
        {"Cell", Typeset, "43"},
        {"Unknown", Any, ""},
    };
    for (Case const& each : cases)
        EXPECT_EQ(typeNamed(each.name, each.context), each.number) << each.name << ' ' << int(each.context);
}

TEST_F(BoxTypesTest, GivesEachTypeItsOptions)
{
    for (BoxType const& type : BoxTypes) {
        BoxOptions const* const holder = DefaultOptionsOf(type.number);
        ASSERT_NE(holder, nullptr) << type.name;
        EXPECT_EQ(holder->shared()->typeNumber, int(type.number));
        EXPECT_EQ(holder->shared()->optionCount(), OptionCountOf(type.number)) << type.name;
        EXPECT_EQ(holder->optionsPresent(), 0u);
    }
    EXPECT_EQ(BoxOptionIndex(CommandOrOption::AdjustmentBoxOptionsBaseStyle), 0);
    EXPECT_EQ(BoxOptionIndex(CommandOrOption::CounterBoxOptionsBaseStyle), 4);
    EXPECT_EQ(BoxOptionIndex(CommandOrOption::FontSize), -1);
    EXPECT_TRUE(DefaultOptionsOf(BoxTypeNumber::GridBox)->styleOption(BoxStyleOption::DefaultBaseStyle));
    EXPECT_FALSE(DefaultOptionsOf(BoxTypeNumber::RowBox)->styleOption(BoxStyleOption::BaseStyle));
}

}
