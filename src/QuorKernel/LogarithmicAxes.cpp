#include "QuorKernel/LogarithmicAxes.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <vector>

namespace {

constexpr std::string_view Logarithmic = "Log";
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

// 2.5, 250 and 2×10⁻¹⁹.
ExprRef labelOf(double value)
{
    constexpr double least = 1e-5, most = 1e6; // shown without an exponent
    if (value >= least && value < most)
        return value == std::floor(value) ? MakeIntegerExpr(int(value)) : MakeRealExpr(value);
    const double power = std::floor(std::log10(value) + 1e-9), digit = value / std::pow(10, power);
    return std::abs(digit - std::round(digit)) < 1e-9 ? labelOf(int(std::lround(digit)), int(power))
                                                      : MakeRealExpr(value);
}

// A short axis has them equally far apart in value, since none of 1, 2, 5 and 10 may lie on it.
std::vector<ExprRef> ticksOfShort(Extent const& shown)
{
    constexpr double mostSteps = 5, longTick = 0.01;
    const double low = std::pow(10, shown.low), high = std::pow(10, shown.high);
    const double first = low / (high / low), last = high * (high / low);
    const double step = RoundStep((high - low) / mostSteps);
    std::vector<ExprRef> ticks;
    for (double count = std::ceil(first / step); count * step <= last; ++count) {
        const double value = step < 1 ? count / std::round(1 / step) : count * step; // 2.8 without a rest
        if (value > 0)
            ticks.push_back(
                MakeListExpr(MakeRealExpr(std::log10(value)), labelOf(value), MakeListExpr({longTick, 0.})));
    }
    return ticks;
}

// Between these places, and as far again on both sides: the range can be moved.
std::vector<ExprRef> ticksIn(Extent const& shown)
{
    constexpr double mostDecades = 8, fewDecades = 2, longTick = 0.01, shortTick = 0.005;
    constexpr double least = 1e-9, shortAxis = 0.7; // decades
    constexpr int farthest = 300;                   // numbers end there
    if (shown.length() > least && shown.length() < shortAxis && shown.low > -farthest &&
        shown.high < farthest)
        return ticksOfShort(shown);
    const double length = std::clamp(shown.length(), 1., double(farthest));
    const int step = int(std::ceil(length / mostDecades));
    const int first = std::max(int(std::floor(shown.low - length)), -farthest);
    const int last = std::min(int(std::ceil(shown.high + length)), farthest);
    std::vector<ExprRef> ticks;
    for (int power = first - (first % step + step) % step; power <= last; power += step)
        for (int digit = 1; digit <= (step == 1 ? 9 : 1); ++digit) {
            const bool isLabelled = digit == 1 || (length < fewDecades && (digit == 2 || digit == 5));
            ticks.push_back(MakeListExpr(MakeRealExpr(power + std::log10(digit)),
                                         isLabelled ? labelOf(digit, power) : MakeStringExpr(""),
                                         MakeListExpr({isLabelled ? longTick : shortTick, 0.})));
        }
    return ticks;
}

bool isLogarithmic(ExprRef const& names, int axis)
{
    return names && names->isListOf(2) && names->part(axis)->isString() && names->text(axis) == Logarithmic;
}

// Of lines and points, as plots have them.
void addPlaces(ExprObject const* drawn, std::array<std::vector<double>, 2>& places, bool isInShape = false)
{
    int sizes[2] = {};
    if (isInShape && drawn->isVector(2)) {
        places[0].push_back(drawn->partReal(1));
        places[1].push_back(drawn->partReal(2));
    } else if (isInShape && drawn->arrayShape(2, ElementTest::Number, sizes) && sizes[1] == 2) {
        for (int i = 1; i <= sizes[0]; ++i) {
            places[0].push_back(drawn->partReal(i, 1));
            places[1].push_back(drawn->partReal(i, 2));
        }
    } else if (drawn->isCall()) {
        const bool isShape = isInShape || drawn->hasHead("Line") || drawn->hasHead("Point");
        for (int i = drawn->hasHead("Offset") ? 2 : 1; i <= drawn->length(); ++i)
            addPlaces(drawn->part(i), places, isShape);
    }
}

// What {x, y} says of one of them, or a setting for both.
ExprRef settingOf(ExprRef const& setting, int axis)
{
    return !setting                   ? ExprRef(Symbol::Automatic)
           : setting->isListOf(2)     ? ExprRef(setting->part(axis))
           : setting == Symbol::None  ? setting
           : setting == Symbol::False ? ExprRef(Symbol::None)
                                      : ExprRef(Symbol::Automatic);
}

class LogarithmicAxis
{
public:
    // The ends of a range that have no logarithm are those of what is drawn.
    LogarithmicAxis(Extent const& drawn, ExprRef const& range) : shown(drawn)
    {
        if (!range->isVector(2))
            return;
        const double low = PlaceOf(range->partReal(1), Scale::Logarithmic),
                     high = PlaceOf(range->partReal(2), Scale::Logarithmic);
        shown = {std::isnan(low) ? drawn.low : low, std::isnan(high) ? drawn.high : high};
    }

    Extent const& extent() const { return shown; }

    ExprRef origin(ExprRef const& value) const
    {
        const double place = value->isNumber() ? PlaceOf(value->realValue(), Scale::Logarithmic) : NAN;
        return MakeRealExpr(std::isnan(place) ? shown.low : place);
    }

    // Values stand at their places, alone or as {value, label, …}.
    ExprRef ticks(ExprRef const& setting, bool hasLabels = true) const
    {
        if (setting == Symbol::None)
            return setting;
        std::vector<ExprRef> ticks = setting->isList() ? placed(setting.get(), true) : ticksIn(shown);
        if (!hasLabels)
            for (ExprRef& tick : ticks)
                tick = ExprReplacePart(tick.get(), 2, MakeStringExpr(""));
        return MakeListExpr(std::span(ticks));
    }

    ExprRef lines(ExprRef const& setting) const
    {
        if (setting == Symbol::None)
            return setting;
        std::vector<ExprRef> lines;
        if (setting->isList())
            lines = placed(setting.get(), false);
        else
            for (ExprRef const& tick : ticksIn(shown))
                if (!tick->part(2)->isString())
                    lines.emplace_back(tick->part(1));
        return MakeListExpr(std::span(lines));
    }

private:
    static std::vector<ExprRef> placed(ExprObject const* values, bool haveLabels)
    {
        std::vector<ExprRef> marks;
        for (ExprRef const& value : ArgumentsOf(values)) {
            const ExprRef number = value->isList() ? ExprRef(value->part(1)) : value;
            const bool isAlone = !value->isList() || value->length() == 1;
            const double place =
                number && number->isNumber() ? PlaceOf(number->realValue(), Scale::Logarithmic) : NAN;
            if (std::isnan(place))
                continue;
            if (isAlone)
                marks.push_back(haveLabels ? MakeListExpr(MakeRealExpr(place), number) : MakeRealExpr(place));
            else
                marks.push_back(ExprReplacePart(value.get(), 1, MakeRealExpr(place)));
        }
        return marks;
    }

    Extent shown;
};

}

ExprRef NamesOfScales(Scales const& scales)
{
    const auto nameOf = [](Scale scale) {
        return MakeStringExpr(scale == Scale::Logarithmic ? Logarithmic : "Linear");
    };
    return MakeListExpr(nameOf(scales.x), nameOf(scales.y));
}

Scales ScalesOf(ExprObject const* graphics)
{
    const ExprRef names = OptionOf(graphics, ScalesOfAxes);
    const auto scaleOf = [&](int axis) {
        return isLogarithmic(names, axis) ? Scale::Logarithmic : Scale::Linear;
    };
    return {scaleOf(1), scaleOf(2)};
}

ExprRef NamedScalesOf(ExprObject const* graphics)
{
    if (ExprRef names = OptionOf(graphics, ScalesOfAxes))
        return names;
    const ExprRef method = OptionOf(graphics, "Method");
    const bool isWhole = method && method->isListOf(1) && NameOfOption(method->part(1)) == "Axes";
    return isWhole ? ExprRef(method->part(1, 2)) : MakeListExpr();
}

ExprRef WithLogarithmsShown(ExprObject const* graphics)
{
    const ExprRef names = OptionOf(graphics, ScalesOfAxes);
    if (!names)
        return graphics;
    std::array<std::vector<double>, 2> places;
    addPlaces(graphics->part(1), places);
    const ExprRef range = OptionOf(graphics, "PlotRange"), origin = OptionOf(graphics, "AxesOrigin");
    const bool isOfHeights = range && range->isVector(2);
    std::array<std::optional<LogarithmicAxis>, 2> logarithmic;
    for (int axis : {1, 2})
        if (isLogarithmic(names, axis))
            logarithmic[std::size_t(axis - 1)].emplace(
                ExtentOf(places[std::size_t(axis - 1)]),
                isOfHeights ? axis == 2 ? range : ExprRef(Symbol::Automatic) : settingOf(range, axis));

    // What each axis makes of its part of an option; a linear one leaves that as it is.
    const auto ofBoth = [&](ExprRef const& setting, auto const& make) {
        std::array<ExprRef, 2> parts;
        for (int axis : {1, 2}) {
            std::optional<LogarithmicAxis> const& own = logarithmic[std::size_t(axis - 1)];
            const ExprRef part = settingOf(setting, axis);
            parts[std::size_t(axis - 1)] = own ? make(*own, part) : part;
        }
        return MakeListExpr(std::span<ExprRef const>(parts));
    };
    const auto rangeOf = [](LogarithmicAxis const& axis, ExprRef const& part) {
        return part->isVector(2) ? MakeListExpr({axis.extent().low, axis.extent().high}) : part;
    };
    const auto linesOf = [](LogarithmicAxis const& axis, ExprRef const& part) { return axis.lines(part); };
    const auto ticksOf = [](LogarithmicAxis const& axis, ExprRef const& part) { return axis.ticks(part); };
    // The far sides of a frame have numbers where they have ticks of their own.
    const ExprRef frame = OptionOf(graphics, "FrameTicks");
    const bool hasSides = frame && HasFourSides(frame.get());
    const auto marksOf = [hasSides](LogarithmicAxis const& axis, ExprRef const& part) {
        return axis.ticks(part, hasSides && part->isList());
    };
    const auto originOf = [](LogarithmicAxis const& axis, ExprRef const& part) { return axis.origin(part); };

    std::vector<ExprRef> arguments = ArgumentsOf(graphics);
    const auto set = [&arguments](std::string_view name, ExprRef value) {
        std::erase_if(arguments,
                      [name](ExprRef const& argument) { return NameOfOption(argument.get()) == name; });
        arguments.push_back(MakeRuleExpr(MakeSymbolExpr(name), std::move(value)));
    };
    if (isOfHeights && logarithmic[1])
        set("PlotRange", rangeOf(*logarithmic[1], range));
    else if (range && range->isListOf(2) && !isOfHeights)
        set("PlotRange", ofBoth(range, rangeOf));
    if (ExprRef const lines = OptionOf(graphics, "GridLines"); lines && lines != Symbol::None)
        set("GridLines", ofBoth(lines, linesOf));
    set("Ticks", ofBoth(OptionOf(graphics, "Ticks"), ticksOf));
    const auto sidesOf = [&](int side) {
        return hasSides ? MakeListExpr(frame->part(2)->part(side), frame->part(1)->part(side)) : frame;
    };
    const ExprRef first = ofBoth(sidesOf(1), ticksOf), second = ofBoth(sidesOf(2), marksOf);
    set("FrameTicks", MakeListExpr(MakeListExpr(first->part(2), second->part(2)),
                                   MakeListExpr(first->part(1), second->part(1))));
    set("AxesOrigin", ofBoth(origin, originOf));
    set("Method", MakeListExpr(MakeRuleExpr(MakeStringExpr("Axes"), names)));
    std::erase_if(arguments,
                  [](ExprRef const& argument) { return NameOfOption(argument.get()) == ScalesOfAxes; });
    return MakeFunctionExpr(graphics->head(), std::span(arguments));
}
