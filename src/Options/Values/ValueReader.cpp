// Numbers, flags, keywords, and pairs and rectangles of them.
#include "Options/Values/ValueReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CommandNumbers.h"
#include "Options/Values/OptionValueTable.h"

#include <cmath>
#include <cstring>
#include <vector>

namespace {

bool isKeywordCode(CommandOrOption option, int value)
{
    return CommandKeywordList(option) != KeywordList::None && CommandKeywordFromValue(option, value);
}

// The nearest number that is no keyword's code.
int awayFromCodes(CommandOrOption option, int value)
{
    if (!isKeywordCode(option, value))
        return value;
    for (int distance = 1;; ++distance)
        for (const int other : {value + distance, value - distance})
            if (!isKeywordCode(option, other))
                return other;
}

}

bool ValueReader::readInteger(ExprObject const* value, int& out) const
{
    if (isKeyword(value, out))
        return true;
    if (!value->isNumber())
        return false;
    const double sixteenths = std::round(value->realValue() * FixCoordsPerPoint);
    if (!(std::abs(sixteenths) <= LargestSixteenths))
        return false;
    out = awayFromCodes(option, int(sixteenths));
    return true;
}

bool ValueReader::readReal(ExprObject const* value, double& out) const
{
    int code;
    if (isKeyword(value, code)) {
        out = code;
        return true;
    }
    if (!value->fitsMachineNumber())
        return false;
    out = value->realValue();
    if (out == std::trunc(out) && std::abs(out) <= 40000 && isKeywordCode(option, int(out)))
        out = std::nextafter(out, INFINITY);
    return true;
}

bool ValueReader::readBoolean(ExprObject const* value, std::uint8_t& out) const
{
    if (!value->isSymbolOrString())
        return false;
    const bool isTrue = std::strcmp(value->text(), "True") == 0;
    if (!isTrue && std::strcmp(value->text(), "False") != 0)
        return false;
    out = isTrue;
    return true;
}

bool ValueReader::readRealPair(ExprObject const* value, double& first, double& second) const
{
    if (value->isListOf(2))
        return readReal(value->part(1), first) && readReal(value->part(2), second);
    if (!readReal(value, first))
        return false;
    second = first;
    return true;
}

bool ValueReader::readIntegerPair(ExprObject const* value, int& first, int& second) const
{
    if (value->isListOf(2))
        return readInteger(value->part(1), first) && readInteger(value->part(2), second);
    if (!readInteger(value, first))
        return false;
    second = first;
    return true;
}

bool ValueReader::fillReals(ExprObject const* value, std::span<double> places) const
{
    double number;
    if (!readReal(value, number))
        return false;
    for (double& place : places)
        place = number;
    return true;
}

// One for all, or as many as there are; those left out are off. {{left, right}, {bottom, top}} stands for the
// four sides, which are kept as bottom, left, top and right.
bool ValueReader::readBooleans(ExprObject const* value, int count)
{
    std::array<std::uint8_t, 4> flags = {};
    if (std::uint8_t all; readBoolean(value, all)) {
        for (int i = 0; i < count; ++i)
            flags[std::size_t(i)] = all;
    } else if (count == 4 && value->isListOf(2) && value->part(1)->isListOf(2) &&
               value->part(2)->isListOf(2)) {
        if (!readBoolean(value->part(2, 1), flags[0]) || !readBoolean(value->part(1, 1), flags[1]) ||
            !readBoolean(value->part(2, 2), flags[2]) || !readBoolean(value->part(1, 2), flags[3]))
            return false;
    } else {
        if (!value->isList() || value->length() > count)
            return false;
        for (int i = 1; i <= value->length(); ++i)
            if (!readBoolean(value->part(i), flags[std::size_t(i) - 1]))
                return false;
    }
    data.set(flags);
    return true;
}

bool ValueReader::readKeywordSet(ExprObject const* value)
{
    const int first = FirstKeywordCode(option);
    std::uint32_t bits = 0;
    const auto add = [&](ExprObject const* keyword) {
        int code;
        if (!isKeyword(keyword, code) || code - first >= 32)
            return false;
        bits |= 1u << (code - first);
        return true;
    };
    if (value->isList()) {
        for (int i = 1; i <= value->length(); ++i)
            if (!add(value->part(i)))
                return false;
    } else if (!(value->isSymbolOrString() && std::strcmp(value->text(), "None") == 0) && !add(value)) {
        return false;
    }
    data.set(bits);
    return true;
}

bool ValueReader::readPair(ExprObject const* value)
{
    Point pair;
    int scaled;
    // Scaled[x] keeps its number in the expression.
    const auto readPart = [&](ExprObject const* part, int& out) {
        if (part->isCallOf(Symbol::Scaled, 1) && CommandValueFromKeyword(option, "Scaled", scaled)) {
            out = scaled;
            return true;
        }
        return readInteger(part, out);
    };
    if (value->isListOf(2)) {
        if (!readPart(value->part(1), pair.x) || !readPart(value->part(2), pair.y))
            return false;
    } else {
        if (!readPart(value, pair.x))
            return false;
        pair.y = pair.x;
    }
    data.set(pair);
    return true;
}

// {{left, right}, {bottom, top}}, one value for opposite sides, or one for all.
bool ValueReader::readRect(ExprObject const* value)
{
    Rect rect;
    if (value->isListOf(2)) {
        if (!readIntegerPair(value->part(1), rect.left, rect.right) ||
            !readIntegerPair(value->part(2), rect.bottom, rect.top))
            return false;
    } else {
        if (!readInteger(value, rect.left))
            return false;
        rect.top = rect.right = rect.bottom = rect.left;
    }
    data.set(rect);
    return true;
}

bool ValueReader::readDoublePair(ExprObject const* value, bool isStrict)
{
    FloatPoint pair;
    if (isStrict && value->isNumber())
        return false;
    if (!readRealPair(value, pair.x, pair.y))
        return false;
    data.set(pair);
    return true;
}

// What of the box stands on what of the line, which is the baseline unless it is given: position -> place. A
// number is Scaled[x], a part of the box's height. In a grid {row, column} stands for the baseline of that
// item, and {{row, column}, position} for the position in it.
bool ValueReader::readBaselinePosition(ExprObject const* value)
{
    constexpr double baseline = 14;
    constexpr double mostHeights = 1000;
    const auto readPart = [this](ExprObject const* part, double& out) {
        ExprObject const* const place = part->isCallOf(Symbol::Scaled, 1) ? part->part(1) : part;
        return readReal(place, out) && (!place->isNumber() || std::abs(out) <= mostHeights);
    };
    const auto readPosition = [&](ExprObject const* part, double& out) {
        const bool isInItem = option == CommandOrOption::GridBoxOptionsBaselinePosition && part->isListOf(2);
        if (!isInItem)
            return readPart(part, out);
        out = baseline;
        return part->part(1)->isListOf(2) ? readPart(part->part(2), out) : part->isVector(2);
    };
    FloatPoint position = {0, baseline};
    const bool isRule = value->isRule();
    if (!readPosition(isRule ? value->part(1) : value, position.x) ||
        (isRule && !readPart(value->part(2), position.y)))
        return false;
    data.set(position);
    return true;
}

bool ValueReader::readSpacing(ExprObject const* value)
{
    if (!value->isNumber())
        return readDoublePair(value, true);
    FloatPoint spacing;
    if (!readReal(value, spacing.x))
        return false;
    data.set(spacing);
    return true;
}

// A range for each axis. One number reaches as far to both sides of 0; two are the heights, with all of the
// other axes.
static ExprRef plotRangeOfAxes(ExprObject const* value, int count)
{
    const auto rangeOf = [](ExprObject const* part) -> ExprRef {
        const double reach = std::abs(part->realValue());
        return part->isNumber() ? MakeListExpr({-reach, reach}) : ExprRef(part);
    };
    const bool isHeights = value->isListOf(2) && !value->part(1)->isList() && !value->part(2)->isList() &&
                           (value->part(1)->isNumber() || value->part(2)->isNumber());
    if (!isHeights && !value->isNumber() && !value->isListOf(count))
        return value;
    std::vector<ExprRef> ranges;
    for (int axis = 1; axis <= count; ++axis)
        ranges.push_back(!isHeights      ? rangeOf(value->isList() ? value->part(axis) : value)
                         : axis == count ? ExprRef(value)
                                         : ExprRef(Symbol::All));
    return MakeListExpr(std::span(ranges));
}

bool ValueReader::readDoubleRect(ExprObject const* value)
{
    const bool isPlotRange = option == CommandOrOption::GraphicsBoxOptionsPlotRange;
    const ExprRef ranges = isPlotRange ? plotRangeOfAxes(value, 2) : nullptr;
    if (isPlotRange)
        value = ranges.get();
    FloatRect rect;
    if (value->isListOf(2)) {
        if (!readRealPair(value->part(1), rect.left, rect.right) ||
            !readRealPair(value->part(2), rect.bottom, rect.top))
            return false;
    } else {
        if (!readReal(value, rect.left))
            return false;
        rect.top = rect.right = rect.bottom = rect.left;
        // Of a field one number is the width; it may have as many lines as others.
        if (option == CommandOrOption::InputFieldBoxOptionsFieldSize ||
            option == CommandOrOption::PopupMenuBoxOptionsFieldSize) {
            FloatRect const& usual = DefaultOptionValue(option)->doubleRectValue();
            rect.bottom = usual.bottom;
            rect.top = usual.top;
        }
    }
    data.set(rect);
    return true;
}

bool ValueReader::readReals(ExprObject const* value, int count)
{
    std::array<double, 6> numbers = {};
    if (value->isListOf(count)) {
        for (int i = 1; i <= count; ++i)
            if (!readReal(value->part(i), numbers[std::size_t(i) - 1]))
                return false;
    } else if (value->isNumber() || !fillReals(value, std::span(numbers).first(std::size_t(count)))) {
        return false;
    }
    data.set(numbers);
    return true;
}

// 1 and -1 for both infinities, 0 for anything else.
static int signOfInfinity(ExprObject const* value)
{
    if (value == BuiltinSymbol(Symbol::Infinity))
        return 1;
    const bool isNegative = value->isCallOf("Times", 2) &&
                            value->part(2) == BuiltinSymbol(Symbol::Infinity) && value->partReal(1) == -1;
    if (isNegative || !value->isCallOf("DirectedInfinity", 1))
        return isNegative ? -1 : 0;
    return value->partReal(1) > 0 ? 1 : value->partReal(1) < 0 ? -1 : 0;
}

// View points have names.
bool ValueReader::readViewPoint(ExprObject const* value)
{
    struct NamedPoint
    {
        char const* name;
        std::array<double, 3> point;
    };
    static constexpr NamedPoint points[] = {
        {"Above", {0, 0, 2}}, {"Top", {0, 0, 2}},    {"Below", {0, 0, -2}}, {"Bottom", {0, 0, -2}},
        {"Back", {0, 2, 0}},  {"Front", {0, -2, 0}}, {"Left", {-2, 0, 0}},  {"Right", {2, 0, 0}}};
    if (value->isSymbolOrString()) {
        for (NamedPoint const& named : points) {
            if (std::strcmp(value->text(), named.name) == 0) {
                data.set(named.point);
                return true;
            }
        }
    }
    // One may be infinite, when the others are 0: then lines of sight are parallel.
    for (int i = 1; i <= 3 && value->isListOf(3); ++i) {
        const int sign = signOfInfinity(value->part(i));
        const auto isZero = [&](int place) {
            return value->part(place)->isNumber() && value->partReal(place) == 0;
        };
        if (sign == 0 || !isZero(i % 3 + 1) || !isZero((i + 1) % 3 + 1))
            continue;
        std::array<double, 3> point = {};
        point[std::size_t(i) - 1] = sign > 0 ? OptionCode::Infinity : OptionCode::MinusInfinity;
        data.set(point);
        return true;
    }
    return readReals(value, 3);
}

bool ValueReader::readRealPairs(ExprObject const* value)
{
    const ExprRef ranges = plotRangeOfAxes(value, 3);
    value = ranges.get();
    std::array<double, 6> numbers = {};
    if (value->isListOf(3)) {
        for (std::size_t i = 0; i < 3; ++i)
            if (!readRealPair(value->part(int(i) + 1), numbers[2 * i], numbers[2 * i + 1]))
                return false;
    } else if (value->isNumber() || !fillReals(value, numbers)) {
        return false;
    }
    data.set(numbers);
    return true;
}
