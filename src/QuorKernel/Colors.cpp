#include "QuorKernel/Colors.h"

#include "Expressions/MakeExpr.h"

#include <algorithm>
#include <cmath>

namespace {

// Of all light that white has, as people see it.
double lightOf(Color const& color)
{
    constexpr Color weights = {0.2126, 0.7152, 0.0722};
    constexpr double gamma = 2.2;
    double light = 0;
    for (std::size_t i = 0; i < color.size(); ++i)
        light += weights[i] * std::pow(color[i], gamma);
    return light;
}

}

// Around the circle from red over green and blue: each of them is full for a third, and fades to both sides.
Color ColorFromHue(double hue, double saturation, double brightness)
{
    const auto part = [&](double center) {
        const double turn = hue - center, away = std::abs(turn - std::round(turn)) * 6;
        return brightness * (1 - saturation * std::clamp(away - 1, 0.0, 1.0));
    };
    return {part(0), part(1 / 3.0), part(2 / 3.0)};
}

ExprRef ColorOfCurve(std::size_t index)
{
    constexpr double GoldenPart = 0.618034; // neighbours differ as much as they can
    constexpr double saturation = 0.7, light = 0.2, step = 0.01;
    const double turns = 0.6 + double(index) * GoldenPart, hue = turns - std::floor(turns);
    double brightness = 0.5;
    while (brightness < 1 && lightOf(ColorFromHue(hue, saturation, brightness)) < light)
        brightness += step;
    return MakeFunctionExpr("Hue", MakeRealExpr(hue), MakeRealExpr(saturation),
                            MakeRealExpr(std::round(brightness * 100) / 100));
}
