#include "Boxes/Writing/GraphicsDirectives.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Graphics/DirectiveReader.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct Reading
{
    std::string set; // what the directive sets
    std::vector<int> errors;
    bool isRead;
};

Reading read(char const* directive)
{
    CellStyle* style = CellStyleWithNothingSet(GetBaseCellStyle());
    ErrorList errors;
    Reading reading;
    reading.isRead = ReadDirective(ParseStringToExpr(directive).get(), style, errors);
    for (ErrorMessage const& error : errors)
        reading.errors.push_back(error.number);
    OptionRuleArray rules;
    GetCellStyleRules(style, EverySetOption, rules);
    for (OptionRule const& rule : rules)
        reading.set += (reading.set.empty() ? "" : ", ") + std::string(CommandName(rule.command)) + " " +
                       ExprToString(rule.value.get());
    return reading;
}

TEST(DirectiveTest, SetsOptions)
{
    constexpr std::pair<char const*, char const*> cases[] = {
        {"RGBColor[{1, 0, 0}]", "BackFaceColor RGBColor[1, 0, 0], FrontFaceColor RGBColor[1, 0, 0], "
                                "GraphicsColor RGBColor[1, 0, 0], FontColor RGBColor[1, 0, 0]"},
        {"GrayLevel[0.5, 0.25]", "BackFaceColor GrayLevel[0.5], BackFaceOpacity 0.25, FrontFaceColor "
                                 "GrayLevel[0.5], FrontFaceOpacity 0.25, GraphicsColor GrayLevel[0.5], "
                                 "Opacity 0.25, FontColor GrayLevel[0.5], FontOpacity 0.25"},
        {"AbsoluteThickness[2]", "Thickness Absolute[2]"},
        {"AbsoluteDashing[Small]", "Dashing Small"},
        {"AbsoluteDashing[{1, 2}]", "Dashing {Absolute[1], Absolute[2]}"},
        {"EdgeForm[RGBColor[1, 0, 0, 0.5]]", "DrawEdges True, EdgeColor RGBColor[1, 0, 0], EdgeOpacity 0.5"},
        {"EdgeForm[Directive[RGBColor[1, 0, 0], AbsoluteThickness[2]]]",
         "DrawEdges True, EdgeColor RGBColor[1, 0, 0], EdgeThickness Absolute[2]"},
        {"EdgeForm[None]", "DrawEdges False"},
        {"FaceForm[]", "DrawBackFaces False, DrawFrontFaces False"},
        {"FaceForm[RGBColor[1, 0, 0], GrayLevel[0.5]]",
         "BackFaceColor GrayLevel[0.5], DrawBackFaces True, DrawFrontFaces True, FrontFaceColor RGBColor[1, "
         "0, 0]"},
        {"FaceForm[{}]", ""},
        {"Specularity[0.5, 20]", "BackFaceSpecularColor GrayLevel[0.5], BackFaceSpecularExponent 20, "
                                 "FrontFaceSpecularColor GrayLevel[0.5], FrontFaceSpecularExponent 20"},
        {"Glow[RGBColor[0, 0, 1]]",
         "BackFaceGlowColor RGBColor[0, 0, 1], FrontFaceGlowColor RGBColor[0, 0, 1]"},
        {"Opacity[0.5]", "BackFaceOpacity 0.5, FrontFaceOpacity 0.5, Opacity 0.5, FontOpacity 0.5"},
        {"Thickness -> 0.01", "Thickness 0.01"},
    };
    for (auto const& [directive, options] : cases) {
        const Reading reading = read(directive);
        EXPECT_TRUE(reading.isRead) << directive;
        EXPECT_EQ(reading.set, options) << directive;
    }
}

TEST(DirectiveTest, LeavesTheStyleAloneWhenItIsWrong)
{
    constexpr std::pair<char const*, int> cases[] = {
        {"RGBColor[1, 0]", 416},
        {"EdgeForm[PointSize[0.1]]", 387},
        {"EdgeForm[Directive[PointSize[0.1]]]", 387},
        {"EdgeForm[FaceForm[]]", 387},
        {"EdgeForm[a, b]", 404},
        {"Directive[RGBColor[1, 0, 0], x]", 386},
        {"Thickness[word]", 526},
    };
    for (auto const& [directive, error] : cases) {
        const Reading reading = read(directive);
        EXPECT_FALSE(reading.isRead) << directive;
        EXPECT_EQ(reading.set, "") << directive;
        EXPECT_EQ(reading.errors, std::vector{error}) << directive;
    }
    // What is no directive has nothing wrong with it.
    EXPECT_TRUE(read("LineBox[{}]").errors.empty());
    EXPECT_TRUE(read("{RGBColor[1, 0, 0]}").errors.empty());
}

TEST(DirectiveTest, IsWrittenFromOptions)
{
    using enum CommandOrOption;
    struct
    {
        CommandOrOption option;
        char const *value, *exponent, *directive;
    } const cases[] = {
        {Thickness, "Absolute[1]", nullptr, "AbsoluteThickness[1]"},
        {EdgeThickness, "0.1", nullptr, "Thickness[0.1]"},
        {PointSize, "Large", nullptr, "PointSize[Large]"},
        {Dashing, "{Absolute[1], Absolute[2]}", nullptr, "AbsoluteDashing[{1, 2}]"},
        {Dashing, "{Absolute[1], 0.02}", nullptr, "Dashing[{Absolute[1], 0.02}]"},
        {EdgeDashing, "Absolute[3]", nullptr, "AbsoluteDashing[3]"},
        {GraphicsColor, "RGBColor[1, 0, 0]", nullptr, "RGBColor[1, 0, 0]"},
        {FrontFaceOpacity, "0.5", nullptr, "Opacity[0.5]"},
        {FrontFaceGlowColor, "CMYKColor[0, 0, 0, 1]", nullptr, "Glow[]"},
        {FrontFaceGlowColor, "CMYKColor[0, 0, 0, 0]", nullptr, "Glow[CMYKColor[0, 0, 0, 0]]"},
        {FrontFaceSpecularColor, "GrayLevel[0.3]", "1.5", "Specularity[0.3]"},
        {BackFaceSpecularColor, "RGBColor[1, 0, 0]", "20", "Specularity[RGBColor[1, 0, 0], 20]"},
        {FrontFaceSpecularExponent, "20", nullptr, ""},
    };
    for (auto const& each : cases) {
        const ExprRef exponent = each.exponent ? ParseStringToExpr(each.exponent) : nullptr;
        const ExprRef directive =
            DirectiveOfOption(each.option, ParseStringToExpr(each.value).get(), exponent.get());
        EXPECT_EQ(directive ? ExprToString(directive.get()) : "", each.directive);
    }
}

// The style of an element where these rules hold around it.
CellStyle* with(CellStyle* around, std::span<ExprObject const* const> rules)
{
    return ReadCellStyleFromExprs(rules, around);
}

// Whatever a shape was given by hand looks the same from the file.
TEST(DirectiveTest, WrittenStylesReadTheSame)
{
    static constexpr char const* settings[] = {
        "DrawEdges -> True",
        "DrawEdges -> False",
        "DrawFrontFaces -> False",
        "DrawFrontFaces -> True",
        "FrontFaceColor -> RGBColor[1, 0, 0]",
        "BackFaceColor -> RGBColor[1, 0, 0]",
        "EdgeColor -> RGBColor[0, 0, 1]",
        "EdgeThickness -> Absolute[3]",
        "EdgeOpacity -> 0.5",
        "GraphicsColor -> RGBColor[1, 0, 1]",
        "FontColor -> RGBColor[1, 0, 1]",
        "FrontFaceOpacity -> 0.5",
        "Opacity -> 0.5",
        "FontOpacity -> 0.5",
        "Thickness -> Absolute[2]",
        "Dashing -> {Absolute[4]}",
        "RGBColor[0, 1, 0]",
        "Hue[Dynamic[a]]",
        "Thickness[Dynamic[a]]",
        "FaceForm[GrayLevel[1]]",
        "EdgeForm[Directive[GrayLevel[0.25], AbsoluteThickness[2]]]",
        "FontSize -> 20",
    };
    std::vector<ExprRef> rules;
    for (char const* const setting : settings)
        rules.push_back(ParseStringToExpr(setting));
    using enum BoxTypeNumber;
    constexpr BoxTypeNumber elements[] = {LineBox,  ArrowBox, PointBox,         DiskBox,
                                          InsetBox, ListBox,  GraphicsGroupBox, RectangleBox};
    std::mt19937 random(7);
    const auto someRules = [&] {
        std::vector<ExprObject const*> some;
        for (std::size_t left = random() % 5; left > 0; --left)
            some.push_back(rules[random() % rules.size()].get());
        return some;
    };
    for (int round = 0; round < 1000; ++round) {
        const std::vector<ExprObject const*> own = someRules();
        CellStyle* const around = with(GetBaseCellStyle(), someRules());
        CellStyle* const options = with(CellStyleWithNothingSet(GetBaseCellStyle()), own);
        const BoxTypeNumber element = elements[random() % std::size(elements)];
        const auto [directives, rest] = WriteAsDirectives(options, BoxContext::Graphics2D, element);
        std::vector<ExprObject const*> written;
        for (ExprRef const& directive : directives)
            written.push_back(directive.get());
        CellStyle* const again = MergeCellStyleValues(with(around, written), rest);
        CellStyle* const wanted = MergeCellStyleValues(around, options);
        std::string trace;
        for (ExprObject const* const rule : own)
            trace += ExprToString(rule) + "; ";
        for (ExprObject const* const rule : written)
            trace += "\n" + ExprToString(rule);
        for (CommandOrOption option = firstPublicStyleOption; option <= lastPublicStyleOption;
             option = option + 1) {
            const std::string_view name = CommandName(option);
            const bool isShown =
                name.find("Back") == name.npos &&
                (!name.starts_with("Edge") || GetCellStyleBool(wanted, StyleOption::DrawEdges)) &&
                (!name.starts_with("FrontFace") || GetCellStyleBool(wanted, StyleOption::DrawFrontFaces));
            OptionValue const* const value = CellStyleOptionValue(wanted, option);
            const bool isCompared = value && isShown && IsDrawnWith(KindOfElement(element), option);
            ExprObject const* const read =
                isCompared ? CellStyleOptionValue(again, option)->written() : nullptr;
            ASSERT_TRUE(!isCompared || read == value->written())
                << CommandName(option) << " is " << ExprToString(read) << " of " << int(element) << " with "
                << trace;
        }
    }
}

}
