#include "Options/Values/FontKeywords.h"

#include "Expressions/MakeExpr.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/Values/OptionConversion.h"

#include <algorithm>
#include <span>

namespace {

// Keywords that look alike, from light to heavy, from upright to slanted, from narrow to wide. The first of a
// look is the one that stands for it.
struct Look
{
    char const* keyword;
    int look;
};
constexpr Look Weights[] = {
    {"Thin", 0},     {"UltraLight", 0}, {"ExtraLight", 0}, {"Light", 1},      {"Plain", 2},     {"Book", 2},
    {"Regular", 2},  {"Roman", 2},      {"Medium", 2},     {"Normal", 2},     {"SemiBold", 3},  {"Demi", 3},
    {"DemiBold", 3}, {"Bold", 4},       {"ExtraBold", 5},  {"Heavy", 5},      {"HeavyFace", 5}, {"Black", 6},
    {"Ultra", 6},    {"UltraBlack", 6}, {"Fat", 6},        {"ExtraBlack", 6}, {"Obese", 6}};
constexpr Look Slants[] = {{"Plain", 0}, {"R", 0},  {"Italic", 1},  {"I", 1},
                           {"RI", 1},    {"RO", 2}, {"Oblique", 2}, {"O", 2}};
constexpr Look Trackings[] = {{"Compressed", 0}, {"Narrow", 0},   {"Condensed", 1}, {"SemiCondensed", 2},
                              {"Plain", 3},      {"Extended", 4}, {"Wide", 5}};

struct RelativeKeyword
{
    char const* keyword;
    CommandOrOption option;
    int step; // 0: the opposite
};
constexpr RelativeKeyword RelativeKeywords[] = {
    {"Toggle", CommandOrOption::FontWeight, 0},   {"ToggleFalse", CommandOrOption::FontWeight, 0},
    {"Heavier", CommandOrOption::FontWeight, 1},  {"Lighter", CommandOrOption::FontWeight, -1},
    {"Toggle", CommandOrOption::FontSlant, 0},    {"ToggleFalse", CommandOrOption::FontSlant, 0},
    {"Steaper", CommandOrOption::FontSlant, 1},   {"Straighter", CommandOrOption::FontSlant, -1},
    {"Looser", CommandOrOption::FontTracking, 1}, {"Tighter", CommandOrOption::FontTracking, -1},
    {"Larger", CommandOrOption::FontSize, 1},     {"Smaller", CommandOrOption::FontSize, -1}};

RelativeKeyword const* findRelative(CommandOrOption option, std::string_view keyword)
{
    const auto found = std::ranges::find_if(RelativeKeywords, [&](RelativeKeyword const& relative) {
        return relative.option == option && relative.keyword == keyword;
    });
    return found == std::end(RelativeKeywords) ? nullptr : found;
}

std::span<Look const> looksOf(CommandOrOption option)
{
    if (option == CommandOrOption::FontWeight)
        return Weights;
    return option == CommandOrOption::FontSlant ? std::span<Look const>(Slants)
                                                : std::span<Look const>(Trackings);
}

int lookOfPlain(std::span<Look const> looks)
{
    return std::ranges::find(looks, std::string_view("Plain"), &Look::keyword)->look;
}

int lookOf(std::span<Look const> looks, char const* keyword)
{
    const auto found =
        keyword ? std::ranges::find(looks, std::string_view(keyword), &Look::keyword) : looks.end();
    return found == looks.end() ? lookOfPlain(looks) : found->look;
}

char const* keywordOfLook(std::span<Look const> looks, int look)
{
    return std::ranges::find(looks, std::clamp(look, looks.front().look, looks.back().look), &Look::look)
        ->keyword;
}

constexpr FixCoord SizeStep = 2 * FixCoordsPerPoint;

}

bool IsRelativeFontKeyword(CommandOrOption option, std::string_view keyword)
{
    return findRelative(option, keyword);
}

ExprRef SettleFontKeyword(CommandOrOption option, std::string_view keyword, OptionValue const* below)
{
    RelativeKeyword const* const relative = findRelative(option, keyword);
    if (!relative)
        return MakeStringExpr(keyword);
    if (option == CommandOrOption::FontSize) {
        const FixCoord size = FontSizeInForce(below->intValue()) + relative->step * SizeStep;
        return SixteenthsOrKeywordExpr(option, std::max(size, FixCoordsPerPoint));
    }
    const std::span<Look const> looks = looksOf(option);
    const int look = lookOf(looks, CommandKeywordFromValue(option, below->intValue()));
    if (relative->step != 0)
        return MakeStringExpr(keywordOfLook(looks, look + relative->step));
    if (look != lookOfPlain(looks))
        return MakeStringExpr("Plain");
    return MakeStringExpr(option == CommandOrOption::FontWeight ? "Bold" : "Italic");
}
