// What the front end asks while it lays out a graphic: ticks and grid lines given by functions of the plot
// range, and the colours of rasters.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Colors.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/PlotOptions.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

namespace {

// Lists and names stand for themselves; a function is called with the ends of the range.
ExprRef settledFor(ExprObject const* setting, ExprObject const* range)
{
    const bool isSettled = setting->isList() || setting == BuiltinSymbol(Symbol::Automatic) ||
                           setting == BuiltinSymbol(Symbol::None) || setting == BuiltinSymbol(Symbol::All) ||
                           setting == BuiltinSymbol(Symbol::True) || setting == BuiltinSymbol(Symbol::False);
    if (isSettled || !range->isVector(2))
        return setting;
    const ExprRef ends[] = {range->part(1), range->part(2)};
    return Evaluate(MakeFunctionExpr(setting, std::span(ends)).get());
}

// [setting, dimension, ranges…]: two axes, or the four sides of a frame from the lower one on.
ExprRef resolve(ExprObject const* call, EvaluationData&)
{
    if (call->length() < 4)
        return nullptr;
    ExprObject const* const setting = call->part(1);
    const int count = call->partInteger(2) == 4 ? 4 : 2;
    std::vector<ExprRef> settled;
    for (int i = 0; i < count; ++i) {
        ExprObject const* own = setting;
        if (count == 4 && HasFourSides(setting))
            own = setting->part(i % 2 == 0 ? 2 : 1)->part(i < 2 ? 1 : 2);
        else if (setting->isList())
            own = setting->part(setting->length() == count ? i + 1 : i % 2 + 1);
        settled.push_back(own ? settledFor(own, call->part(i + 3)) : ExprRef(Symbol::Automatic));
    }
    return MakeFunctionExpr("FrontEndValueCache", ExprRef(setting), MakeListExpr(std::span(settled)));
}

std::optional<Color> readColor(ExprObject const* color)
{
    if (color->isCallOf(Symbol::RGBColor) && color->length() >= 3)
        return Color{color->partReal(1), color->partReal(2), color->partReal(3)};
    if (color->isCallOf(Symbol::GrayLevel) && color->length() >= 1)
        return Color{color->partReal(1), color->partReal(1), color->partReal(1)};
    if (color->isCallOf(Symbol::Hue) && color->length() >= 1)
        return ColorFromHue(color->partReal(1), color->length() > 1 ? color->partReal(2) : 1,
                            color->length() > 2 ? color->partReal(3) : 1);
    return std::nullopt;
}

// Blend[{colour, …}, x]: evenly from the first at 0 to the last at 1.
ExprRef blend(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2 || !call->part(1)->isList() || !call->part(2)->fitsMachineNumber())
        return nullptr;
    std::vector<Color> colors;
    for (ExprRef const& given : ArgumentsOf(call->part(1)))
        if (const std::optional<Color> color = readColor(given.get()))
            colors.push_back(*color);
    if (colors.empty() || int(colors.size()) != call->part(1)->length())
        return nullptr;
    const double place = std::clamp(call->partReal(2), 0.0, 1.0) * double(colors.size() - 1);
    const std::size_t first = std::size_t(place), next = std::min(first + 1, colors.size() - 1);
    const auto part = [&](std::size_t i) {
        return colors[first][i] + (place - double(first)) * (colors[next][i] - colors[first][i]);
    };
    return MakeRGBColorExpr(part(0), part(1), part(2));
}

// [function, array, Clip -> {least, most}, …]: red, green and blue for each value.
ExprRef applyColorFunction(ExprObject const* call, EvaluationData&)
{
    int sizes[2] = {};
    if (call->length() < 2 || !call->part(2)->arrayShape(2, ElementTest::Number, sizes))
        return nullptr;
    double least = 0, most = 1;
    for (int i = 3; i <= call->length(); ++i)
        if (ExprObject const* const rule = call->part(i); rule->isRule() && rule->part(1)->isSymbol() &&
                                                          std::string_view(rule->text(1)) == "Clip" &&
                                                          rule->part(2)->isVector(2)) {
            least = rule->part(2)->partReal(1);
            most = rule->part(2)->partReal(2);
        }
    const double span = most == least ? 1 : most - least;
    std::vector<double> colors;
    for (int row = 1; row <= sizes[0]; ++row)
        for (int column = 1; column <= sizes[1]; ++column) {
            const double value = (call->part(2)->partReal(row, column) - least) / span;
            const ExprRef argument[] = {MakeRealExpr(value)};
            const ExprRef color = Evaluate(MakeFunctionExpr(call->part(1), std::span(argument)).get());
            const Color known = readColor(color.get()).value_or(Color{});
            colors.insert(colors.end(), known.begin(), known.end());
        }
    const int dimensions[] = {sizes[0], sizes[1], 3};
    return MakePackedArrayExpr(dimensions, colors);
}

constexpr FunctionRow rows[] = {
    {"FEPrivate`ResolveTicks", resolve},
    {"FEPrivate`ResolveGridLines", resolve},
    {"Internal`ApplyColorFunction", applyColorFunction},
    {"Blend", blend},
};

}

void RegisterGraphicsAnswers()
{
    RegisterFunctions(rows, Numbers::Decimal);
}
