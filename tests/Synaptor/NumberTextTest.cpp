#include "Synaptor/NumberText.h"

#include <charconv>
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <limits>
#include <random>

namespace {

std::string written(double value, PrecisionMark mark = PrecisionMark::BeyondSixteenDigits)
{
    char text[LongestRealText + 1];
    const int length = WriteRealText(value, mark, text);
    EXPECT_EQ(std::strlen(text), std::size_t(length));
    return text;
}

double nearest(std::string_view text)
{
    NumberSyntax number;
    EXPECT_TRUE(ParseNumberSyntax(text, number)) << text;
    return NearestDouble(number);
}

constexpr double infinity = std::numeric_limits<double>::infinity();

}

TEST(NumberText, WritesTheShortestDigits)
{
    struct
    {
        double value;
        const char* text;
    } const cases[] = {
        {0.1, "0.1"},
        {0.1 + 0.2, "0.30000000000000004`"},
        {1e21, "1.*^21"},
        {123456, "123456."},
        {1234567, "1.234567*^6"},
        {100000, "100000."},
        {-0.5, "-0.5"},
        {0.0000123, "0.0000123"},
        {0.00000123, "1.23*^-6"},
        {-0.0, "0."},
        {5e-324, "5.*^-324"},
        {-infinity, "-Infinity"},
        {std::nan(""), "NaN"},
    };
    for (auto const& [value, text] : cases)
        EXPECT_EQ(written(value), text);
    EXPECT_EQ(written(0, PrecisionMark::Always), "0.`");
    EXPECT_EQ(written(2.5e-7, PrecisionMark::Always), "2.5`*^-7");
    EXPECT_EQ(written(0.1 + 0.2, PrecisionMark::Never), "0.30000000000000004");
}

TEST(NumberText, ReadsRealsOfMachinePrecision)
{
    struct
    {
        const char* text;
        RealReading reading;
        double value = 0;
    } const cases[] = {
        {"1.5*^10", RealReading::Read, 1.5e10},
        {"-2.5`*^-7", RealReading::Read, -2.5e-7},
        {".5", RealReading::Read, 0.5},
        {"+17", RealReading::Read, 17},
        {"000", RealReading::Read, 0},
        {"1 .2\\\n5", RealReading::Read, 1.25},
        {"123456789012345678`", RealReading::Read, 123456789012345678.},
        {"5*^-324", RealReading::Subnormal, 5e-324},
        {"123456789012345678", RealReading::NotMachine},
        {"1.5`20", RealReading::NotMachine},
        {"1*^400", RealReading::Overflow},
        {"1*^99999999999999999999", RealReading::Overflow},
        {"1.8*^308", RealReading::Overflow},
        {"1*^-400", RealReading::Underflow},
        {"1.2.3", RealReading::Malformed},
        {"1.5e10", RealReading::Malformed},
        {"1*5", RealReading::Malformed},
        {"1*^", RealReading::Malformed},
        {"Infinity", RealReading::Malformed},
        {"", RealReading::Malformed},
    };
    for (auto const& [text, reading, expected] : cases) {
        double value = 0;
        EXPECT_EQ(ReadRealText(text, value), reading) << text;
        EXPECT_EQ(value, expected) << text;
    }
}

TEST(NumberText, EveryDoubleReadsBackAsItself)
{
    std::mt19937_64 random(1);
    for (int i = 0; i < 20000; ++i) {
        const std::uint64_t bits = random();
        double value, back = 0;
        std::memcpy(&value, &bits, sizeof value);
        if (!std::isfinite(value))
            continue;
        const std::string text = written(value);
        ReadRealText(text, back);
        ASSERT_EQ(back, value) << text;
    }
}

TEST(NumberText, ReadsAnyDigitsAsTheNearestDouble)
{
    std::mt19937_64 random(2);
    const auto check = [](std::string const& digits, int exponent) {
        double value = 0, expected = 0;
        const std::string text = digits + "`*^" + std::to_string(exponent);
        const std::string plain = digits + "e" + std::to_string(exponent);
        const RealReading reading = ReadRealText(text, value);
        if (std::from_chars(plain.data(), plain.data() + plain.size(), expected).ec == std::errc())
            ASSERT_EQ(value, expected) << text;
        else
            ASSERT_TRUE(reading == RealReading::Overflow || reading == RealReading::Underflow) << text;
    };
    for (int i = 0; i < 20000; ++i)
        check(std::to_string(random() >> random() % 60), int(random() % 680) - 345);
    // Halfway between two doubles, and a little beside.
    for (std::uint64_t half = (1ull << 53) + 1; half < (1ull << 53) + 200; half += 2)
        for (const int step : {-1, 0, 1})
            check(std::to_string(half * 1000 + std::uint64_t(step)), -3);
}

TEST(NumberText, TakesNumbersOfAnyPrecisionApart)
{
    NumberSyntax number;
    ASSERT_TRUE(ParseNumberSyntax("-16^^fF.8``-2.5*^-12", number));
    EXPECT_TRUE(number.negative);
    EXPECT_EQ(number.base, 16);
    EXPECT_EQ(number.digits, "fF.8");
    EXPECT_EQ(number.precision, "``-2.5");
    EXPECT_EQ(number.exponent, "-12");
    EXPECT_FALSE(number.isInteger());
    ASSERT_TRUE(ParseNumberSyntax("1.`", number));
    EXPECT_EQ(number.precision, "`");
    for (const char* text :
         {"", "-", ".", "1..2", "37^^1", "1^^0", "8^^9", "1``", "1`-", "1*^", "1*^+", "1*^2.", "1x", "--1"})
        EXPECT_FALSE(ParseNumberSyntax(text, number)) << text;
}

TEST(NumberText, FindsTheNearestDouble)
{
    EXPECT_EQ(nearest("0.1000000000000000055511151231257827021181583404541015625`60"), 0.1);
    EXPECT_EQ(nearest("-1.5`20*^3"), -1500);
    EXPECT_EQ(nearest("1*^999999999999999999999"), infinity);
    EXPECT_EQ(nearest("1*^-999999999999999999999"), 0);
    EXPECT_EQ(nearest("16^^ff.8"), 255.5);
    EXPECT_EQ(nearest("16^^1.8*^2"), 384);
    EXPECT_EQ(nearest("3^^0.1"), 1 / 3.);
    EXPECT_EQ(nearest("3^^1*^-40"), std::pow(3., -40));
    EXPECT_EQ(nearest("36^^z*^400"), infinity);
    EXPECT_EQ(nearest("2^^1*^-1074"), 5e-324);
    // Halfway between two doubles, the even one; a little more, the next.
    EXPECT_EQ(nearest("2^^1" + std::string(52, '0') + "1"), 9007199254740992.);
    EXPECT_EQ(nearest("2^^1" + std::string(52, '0') + "1." + std::string(5000, '0') + "1"),
              9007199254740994.);
}

TEST(NumberText, ConvertsIntegersExactly)
{
    EXPECT_EQ(DecimalInteger("00012", 10), "12");
    EXPECT_EQ(DecimalInteger("000", 16), "0");
    EXPECT_EQ(DecimalInteger("3b9aca00", 16), "1000000000");
    EXPECT_EQ(DecimalInteger("FfFfFfFfFfFfFfFfFfFfFfFf", 16), "79228162514264337593543950335");
    EXPECT_EQ(DecimalInteger("1" + std::string(100, '0'), 2), "1267650600228229401496703205376");
}
