#include "Graphics/Decorations/AxisTicks.h"

#include "Controls/TickSpacing.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/DirectiveReader.h"
#include "Graphics/GraphicsMessages.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <span>
#include <string>

namespace {

constexpr int usualDigits = 6, mostDigits = 15;
// More than can be told apart along a line that fills a screen.
constexpr int mostMarks = 4000;

// Times a power of ten, where it is none too large or small to be written without.
struct NumberText
{
    std::string digits;
    int power = 0;
};

NumberText numberText(double value, int digits)
{
    char text[40];
    std::snprintf(text, sizeof text, "%.*g", digits, value + 0.0); // no zero has a sign
    const std::string written = text;
    const std::size_t end = written.find('e');
    return end == written.npos ? NumberText{written}
                               : NumberText{written.substr(0, end), std::stoi(written.substr(end + 1))};
}

ExprRef labelOf(NumberText const& number)
{
    ExprRef digits = MakeStringExpr(number.digits);
    if (number.power == 0)
        return digits;
    return MakeFunctionExpr("RowBox",
                            MakeListExpr(std::move(digits), MakeStringExpr("\\:00d7"),
                                         MakeFunctionExpr("SuperscriptBox", MakeStringExpr("10"),
                                                          MakeStringExpr(std::to_string(number.power)))));
}

// One that stands alone shows all digits of whole numbers.
ExprRef labelOf(double value)
{
    const bool isWhole = std::abs(value) < 1e15 && value == std::floor(value);
    return labelOf(numberText(value, isWhole ? mostDigits : usualDigits));
}

// Labels of one line have as many decimals as any of them needs, and the same power of ten if any needs one.
std::vector<ExprRef> labelsOf(std::span<double const> values, double step)
{
    double largest = 0;
    for (const double value : values)
        largest = std::max(largest, std::abs(value));
    const int needed = largest > 0 ? int(std::ceil(std::log10(largest / step))) + 2 : usualDigits;
    const int digits = std::clamp(needed, usualDigits, mostDigits);

    const bool haveSameLook =
        std::ranges::all_of(values, [digits](double value) { return numberText(value, digits).power == 0; });
    const int power = haveSameLook ? 0 : int(std::floor(std::log10(largest)));
    const double unit = std::pow(10, power);

    std::vector<std::string> texts;
    std::size_t decimals = 0;
    const auto decimalsOf = [](std::string const& text) {
        const std::size_t point = text.find('.');
        return point == text.npos ? 0 : text.size() - point - 1;
    };
    for (const double value : values) {
        texts.push_back(numberText(value / unit, digits).digits);
        decimals = std::max(decimals, decimalsOf(texts.back()));
    }
    std::vector<ExprRef> labels;
    for (std::string& text : texts) {
        if (const std::size_t own = decimalsOf(text); own < decimals)
            text += (own == 0 ? "." : "") + std::string(decimals - own, '0');
        const bool isZero = text.find_first_not_of("0.") == text.npos;
        labels.push_back(power != 0 && isZero ? MakeStringExpr("0") : labelOf({text, power}));
    }
    return labels;
}

bool readLength(ExprObject const* length, Tick& tick)
{
    if (!length->isVector(2) && !length->isNumber())
        return false;
    tick.hasOwnLength = true;
    tick.inward = length->isNumber() ? length->realValue() / 2 : length->partReal(1);
    tick.outward = length->isNumber() ? tick.inward : length->partReal(2);
    return true;
}

// One directive, or a list of them.
bool areDirectives(ExprObject const* directives)
{
    CellStyle* style = CellStyleWithNothingSet(GetBaseCellStyle());
    ErrorList errors;
    if (!directives->isList())
        return ReadDirective(directives, style, errors);
    for (int i = 1; i <= directives->length(); ++i)
        if (!ReadDirective(directives->part(i), style, errors))
            return false;
    return true;
}

// Boxes would show a sign for what is missing.
bool isEmptyText(ExprObject const* label)
{
    if (label->isCallOf("FormBox") && label->length() > 0)
        label = label->part(1);
    return label->isString() && label->text() == std::string_view();
}

// What stands before a part that is wrong counts; without a place there is no tick.
std::optional<Tick> readEntry(ExprObject const* entry)
{
    const int count = entry->length();
    if (count < 2 || count > 4) {
        ReportAboutExpression(TextResource::GETicksTooManyElements, entry);
        return std::nullopt;
    }
    if (!entry->part(1)->fitsMachineNumber()) {
        ReportAboutExpression(TextResource::GETicksBadTickPosition, entry->part(1));
        return std::nullopt;
    }
    Tick tick;
    tick.place = entry->partReal(1);
    if (!isEmptyText(entry->part(2)))
        tick.label = entry->part(2);
    if (count > 2 && !readLength(entry->part(3), tick))
        ReportAboutExpression(TextResource::GETicksBadTickLength, entry->part(3));
    else if (count > 3 && !areDirectives(entry->part(4)))
        ReportAboutExpression(TextResource::GETicksBadStyle, entry->part(4));
    else if (count > 3)
        tick.directives = entry->part(4);
    return tick;
}

}

MarkSieve::MarkSieve(PlotInterval const& range, int markCount)
    : range(range), taken(markCount > mostMarks ? mostMarks : 0)
{}

bool MarkSieve::lets(double place)
{
    if (!(place >= range.min && place <= range.max))
        return false;
    if (taken.empty())
        return true;
    // Halves, since the whole length may be beyond all numbers.
    const double length = range.max / 2 - range.min / 2;
    const double part = length > 0 ? (place / 2 - range.min / 2) / length : 0;
    const auto mark = std::size_t(std::clamp(part, 0.0, 1.0) * (mostMarks - 1));
    if (taken[mark])
        return false;
    taken[mark] = true;
    return true;
}

std::vector<Tick> AutomaticTicks(PlotInterval const& range, int mostMajor, double room)
{
    constexpr double leastBetween = 3;
    std::vector<Tick> ticks;
    const TickSpacing spacing = ComputeTickSpacing(range.min, range.max, mostMajor);
    if (!(spacing.step > 0))
        return ticks;
    const int steps = std::max(spacing.minorTicks, 1);
    const int last =
        std::min(mostMajor * steps, int(std::floor((range.max - spacing.first) / spacing.step + 0.05)));
    std::vector<double> labelled;
    for (int i = 0; i <= last; ++i) {
        Tick tick;
        // Whole multiples of the step, so that 0 is 0.
        tick.place = std::round(spacing.first / spacing.step + i) * spacing.step;
        tick.isMajor = i >= spacing.firstMajor && (i - spacing.firstMajor) % steps == 0;
        if (!tick.isMajor && room * spacing.step < leastBetween * range.length())
            continue;
        if (tick.isMajor)
            labelled.push_back(tick.place);
        ticks.push_back(std::move(tick));
    }
    const std::vector<ExprRef> labels = labelsOf(labelled, spacing.step * steps);
    auto label = labels.begin();
    for (Tick& tick : ticks)
        if (tick.isMajor)
            tick.label = *label++;
    return ticks;
}

std::vector<Tick> ReadTicks(ExprObject const* list, PlotInterval const& range)
{
    std::vector<Tick> ticks;
    if (!list->isList()) {
        ReportAboutExpression(TextResource::GETicksBadTickPosition, list);
        return ticks;
    }
    MarkSieve sieve(range, list->length());
    for (int i = 1; i <= list->length(); ++i) {
        ExprObject const* const element = list->part(i);
        if (element->fitsMachineNumber()) {
            Tick tick;
            tick.place = element->realValue();
            if (!sieve.lets(tick.place))
                continue;
            tick.label = labelOf(tick.place);
            ticks.push_back(std::move(tick));
        } else if (element->isList()) {
            if (std::optional<Tick> tick = readEntry(element); tick && sieve.lets(tick->place))
                ticks.push_back(std::move(*tick));
        } else {
            ReportAboutExpression(TextResource::GETicksBadTickPosition, element);
            return {};
        }
    }
    return ticks;
}

double ExpectedWidth(ExprObject const& label)
{
    constexpr double letterWidth = 5.5;
    if (label.isString()) {
        const String text = ExprToUnicode(&label);
        const std::ptrdiff_t marks = std::ranges::count(text.view(), u'"'); // around a text, not shown
        return letterWidth * double(std::ptrdiff_t(text.view().size()) - marks);
    }
    double width = 0;
    for (int i = 1; i <= label.length(); ++i)
        width += ExpectedWidth(*label.part(i));
    return width;
}

ExprRef SizeWithin(double plotLength, ExprObject const& label)
{
    constexpr double besideTicks = 0.8; // about what they leave of it
    const double room = besideTicks * plotLength;
    return ExpectedWidth(label) <= room
               ? ExprRef(Symbol::Automatic)
               : MakeFunctionExpr("Offset", MakeListExpr(MakeRealExpr(room), ExprRef(Symbol::Automatic)));
}

ExprObject const* TicksOfAxis(ExprObject const* setting, int axis)
{
    if (setting->isList())
        return setting->length() > axis ? setting->part(axis + 1) : BuiltinSymbol(Symbol::Automatic);
    return setting == BuiltinSymbol(Symbol::None) ? setting : BuiltinSymbol(Symbol::Automatic);
}

ExprObject const* LabelOfAxis(ExprObject const* setting, int axis, int axisCount)
{
    ExprObject const* const none = BuiltinSymbol(Symbol::None);
    if (setting->isList())
        return setting->length() > axis ? setting->part(axis + 1) : none;
    return axis == axisCount - 1 ? setting : none;
}
