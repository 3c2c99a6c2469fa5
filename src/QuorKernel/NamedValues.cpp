#include "QuorKernel/NamedValues.h"

#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"

#include <algorithm>
#include <array>
#include <numbers>

namespace {

constexpr struct
{
    std::string_view name, value;
} Directives[] = {
    {"Black", "GrayLevel[0]"},
    {"White", "GrayLevel[1]"},
    {"Gray", "GrayLevel[0.5]"},
    {"LightGray", "GrayLevel[0.85]"},
    {"LightRed", "RGBColor[1, 0.85, 0.85]"},
    {"LightGreen", "RGBColor[0.85, 1, 0.85]"},
    {"LightBlue", "RGBColor[0.85, 0.9, 1]"},
    {"LightCyan", "RGBColor[0.85, 1, 1]"},
    {"LightMagenta", "RGBColor[1, 0.85, 1]"},
    {"LightYellow", "RGBColor[1, 1, 0.85]"},
    {"LightBrown", "RGBColor[0.95, 0.9, 0.85]"},
    {"LightOrange", "RGBColor[1, 0.9, 0.8]"},
    {"LightPink", "RGBColor[1, 0.9, 0.9]"},
    {"LightPurple", "RGBColor[0.95, 0.85, 0.95]"},
    {"Red", "RGBColor[1, 0, 0]"},
    {"Green", "RGBColor[0, 1, 0]"},
    {"Blue", "RGBColor[0, 0, 1]"},
    {"Cyan", "RGBColor[0, 1, 1]"},
    {"Magenta", "RGBColor[1, 0, 1]"},
    {"Yellow", "RGBColor[1, 1, 0]"},
    {"Brown", "RGBColor[0.6, 0.4, 0.2]"},
    {"Orange", "RGBColor[1, 0.5, 0]"},
    {"Pink", "RGBColor[1, 0.5, 0.5]"},
    {"Purple", "RGBColor[0.5, 0, 0.5]"},
    {"Thin", "Thickness[Tiny]"},
    {"Thick", "Thickness[Large]"},
    {"Dashed", "Dashing[{Small, Small}]"},
    {"Dotted", "Dashing[{0, Small}]"},
    {"DotDashed", "Dashing[{0, Small, Small, Small}]"},
};

// Names that stand for a number until somebody gives them another value.
constexpr struct
{
    std::string_view name, number;
} OtherNames[] = {{"e", "E"},   {"false", "False"},    {"inf", "Infinity"}, {"infinity", "Infinity"},
                  {"pi", "Pi"}, {"otherwise", "True"}, {"true", "True"}};

constexpr struct
{
    char const* name;
    double value;
} Constants[] = {
    {"Pi", std::numbers::pi},
    {"E", std::numbers::e},
    {"Degree", std::numbers::pi / 180},
    {"GoldenRatio", std::numbers::phi},
    {"EulerGamma", std::numbers::egamma},
};

constexpr struct
{
    std::u16string_view sign;
    std::string_view name;
} Signs[] = {
    {u"\u00B0", "Degree"}, {u"\u03C0", "Pi"}, {u"\u221E", "Infinity"}, {u"\u2147", "E"}, {u"\u2148", "I"},
};

}

std::vector<std::string_view> NamedValueNames()
{
    std::vector<std::string_view> names;
    for (auto const& row : Directives)
        names.push_back(row.name);
    for (auto const& row : Signs)
        names.push_back(row.name);
    for (auto const& row : Constants)
        if (std::ranges::find(names, row.name) == names.end())
            names.emplace_back(row.name);
    for (auto const& row : OtherNames)
        names.push_back(row.name);
    return names;
}

bool IsConstant(std::string_view name)
{
    const auto isIt = [name](auto const& row) { return row.name == name; };
    return std::ranges::any_of(Constants, isIt) || std::ranges::any_of(Signs, isIt);
}

bool IsNamedValue(std::string_view name)
{
    const auto isIt = [name](auto const& row) { return row.name == name; };
    return std::ranges::any_of(Directives, isIt) || std::ranges::any_of(OtherNames, isIt) || IsConstant(name);
}

ExprRef MakeNamedValue(std::string_view name)
{
    for (auto const& row : Directives)
        if (row.name == name)
            return ParseStringToExpr(row.value);
    for (auto const& row : OtherNames)
        if (row.name == name)
            return MakeSymbolExpr(row.number);
    return nullptr;
}

std::string NameOfSign(std::string_view symbol)
{
    const std::u16string characters = LinkTextToUnicode(std::string(symbol).c_str());
    for (auto const& row : Signs)
        if (row.sign == characters)
            return std::string(row.name);
    return std::string(symbol);
}

std::string SignOfName(std::string_view symbol)
{
    for (auto const& row : Signs)
        if (row.name == symbol)
            return UnicodeToLinkText(std::u16string(row.sign));
    return std::string(symbol);
}

std::vector<std::u16string_view> NamedSigns()
{
    std::vector<std::u16string_view> signs;
    for (auto const& row : Signs)
        signs.push_back(row.sign);
    return signs;
}

ExprRef EvaluateConstants(ExprObject const* expression)
{
    constexpr std::size_t count = std::size(Constants);
    std::array<ExprRef, count> names, numbers;
    for (std::size_t i = 0; i < count; ++i) {
        names[i] = MakeSymbolExpr(Constants[i].name);
        numbers[i] = MakeRealExpr(Constants[i].value);
    }
    const ExprRef numeric = ExprReplaceAll(expression, names, numbers);
    return numeric.get() == expression ? numeric : Evaluate(numeric.get());
}
