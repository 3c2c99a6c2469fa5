#include "QuorKernel/PlotScale.h"

#include "Expressions/MakeExpr.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <vector>

namespace {

constexpr int WrittenOut = 3; // 0.001 and 1000, and 10⁴

ExprRef labelOf(int digit, int power)
{
    if (std::abs(power) <= WrittenOut)
        return power < 0 ? MakeRealExpr(digit * std::pow(10., power))
                         : MakeIntegerExpr(digit * int(std::lround(std::pow(10., power))));
    const ExprRef ten = MakeFunctionExpr("Superscript", MakeIntegerExpr(10), MakeIntegerExpr(power));
    return digit == 1 ? ten
                      : MakeFunctionExpr("Row", MakeListExpr(MakeIntegerExpr(digit),
                                                             MakeStringExprFromUnicode(u"\u00D7"), ten));
}

}

double PlaceOf(double value, Scale scale)
{
    if (scale == Scale::Linear)
        return value;
    return value > 0 ? std::log10(value) : std::numeric_limits<double>::quiet_NaN();
}

double ValueAt(double place, Scale scale)
{
    return scale == Scale::Linear ? place : std::pow(10, place);
}

ExprRef LogarithmicTicks(double from, double to, bool hasLabels)
{
    constexpr double mostDecades = 8, fewDecades = 2;
    constexpr int farthest = 300; // numbers end there
    const double length = std::clamp(to - from, 1., double(farthest));
    const int step = int(std::ceil(length / mostDecades));
    const int first = std::max(int(std::floor(from - length)), -farthest);
    const int last = std::min(int(std::ceil(to + length)), farthest);
    std::vector<ExprRef> ticks;
    for (int power = first - (first % step + step) % step; power <= last; power += step)
        for (int digit = 1; digit <= (step == 1 ? 9 : 1); ++digit) {
            const bool isLabelled = digit == 1 || (length < fewDecades && (digit == 2 || digit == 5));
            const ExprRef label = hasLabels && isLabelled ? labelOf(digit, power) : MakeStringExpr("");
            constexpr double longTick = 0.01, shortTick = 0.005;
            ticks.push_back(MakeListExpr(MakeRealExpr(power + std::log10(digit)), label,
                                         MakeListExpr({isLabelled ? longTick : shortTick, 0.})));
        }
    return MakeListExpr(std::span(ticks));
}
