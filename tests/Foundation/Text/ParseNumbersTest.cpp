#include "Foundation/Text/ParseNumbers.h"

#include "Support/Fuzz.h"

#include <gtest/gtest.h>

TEST(NumberText, TellsWhyARealCannotBeRead)
{
    struct Case
    {
        const char* text;
        RealReading result;
    };
    double value = 0;
    for (const Case& c : {Case{"1.5`20", RealReading::NotMachine},
                          {"1.2.3", RealReading::Malformed},
                          {"1*^400", RealReading::Overflow},
                          {"1*^-400", RealReading::Underflow},
                          {"000", RealReading::Read},
                          {"123456789012345678.", RealReading::NotMachine}})
        EXPECT_EQ(ReadRealText(c.text, value), c.result) << c.text;
}

TEST(NumberText, PrintedExponentsTakeTheProgramsNotation)
{
    EXPECT_EQ(ConvertExponentMarks("1.5e+10"), "1.5*^10");
    EXPECT_EQ(ConvertExponentMarks("2.5e-07", false, true), "2.5`*^-7");
    EXPECT_EQ(ConvertExponentMarks("1e+00", true), "1.*^0");
    EXPECT_EQ(ConvertExponentMarks("25", true, true), "25.`");
    EXPECT_EQ(ConvertExponentMarks("5.e3"), "5.*^3");
    EXPECT_EQ(ConvertExponentMarks("1e"), "1e");
    EXPECT_EQ(ConvertExponentMarks("1ex"), "1ex");
}

TEST(NumberText, ReadsNumbersThatPeopleTyped)
{
    EXPECT_EQ(ParseDoubleFromString("abc-12x3"), -123);
    EXPECT_EQ(ParseDoubleFromString("about 1.5e3 m"), 1500);
    EXPECT_EQ(ParseDoubleFromString("none"), 0);
}

TEST(NumberText, ReadsPostScriptNumbers)
{
    double value = 1;
    for (const char* nothing : {"", "+", ".", "e"}) {
        EXPECT_TRUE(ParseDecimalNumber(nothing, &value)) << nothing;
        EXPECT_EQ(value, 0) << nothing;
    }
    EXPECT_TRUE(ParseDecimalNumber("-3.5e+2", &value));
    EXPECT_EQ(value, -350);
    EXPECT_TRUE(ParseDecimalNumber("1e999", &value));
    EXPECT_EQ(value, 1e38);
    EXPECT_FALSE(ParseDecimalNumber("1.5x", &value));
    EXPECT_FALSE(ParseDecimalNumber("1.2.3", &value));
}

TEST(NumberText, SurvivesDamagedNumbers)
{
    test::fuzz({"-1.5`20*^-7", "12345678901234567890e+300", "16^^ff.8"}, 3000, [](std::string const& text) {
        double value = 0;
        ReadRealText(text, value);
        ParseDecimalNumber(text, &value);
        ParseDoubleFromString(text);
        ConvertExponentMarks(text, true, true);
    });
}
