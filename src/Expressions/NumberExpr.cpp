#include "Expressions/NumberExpr.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/Objects/ExprTable.h"
#include "Synaptor/NumberText.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

// An integer that is written shorter than it is, with an exponent or in another base, is written out up to
// this many digits.
constexpr long mostExpandedDigits = 1000;

NumberValue integerValue(std::string_view digits, bool negative)
{
    const std::size_t first = std::min(digits.find_first_not_of('0'), digits.size());
    if (first == digits.size())
        return {NumberValue::Integer, 0, 0, {}};
    NumberValue value{NumberValue::Integer, 0, 0, (negative ? "-" : "") + std::string(digits.substr(first))};
    if (std::from_chars(value.text.data(), value.text.data() + value.text.size(), value.integer).ec !=
        std::errc())
        value.kind = NumberValue::LongInteger;
    return value;
}

NumberValue realValue(std::string_view text, NumberSyntax const& number)
{
    double value = NAN;
    if (number.base != 10)
        value = NearestDouble(number);
    else if (const RealReading reading = ReadRealText(text, value);
             reading != RealReading::Read && reading != RealReading::Subnormal)
        value = NAN;
    if (std::isfinite(value))
        return {NumberValue::Real, 0, value, {}};
    return {NumberValue::PreciseReal, 0, 0, std::string(text)};
}

// The digits behind the number's own that its exponent stands for; -1 when the number is no integer that is
// written out.
long zerosToAppend(NumberSyntax const& number)
{
    if (number.hasPoint || !number.precision.empty())
        return -1;
    long exponent = 0;
    if (!number.exponent.empty()) {
        const std::string_view digits = number.exponent.substr(number.exponent[0] == '+' ? 1 : 0);
        if (std::from_chars(digits.data(), digits.data() + digits.size(), exponent).ec != std::errc())
            return -1;
    }
    const bool isExpanded = number.base != 10 || !number.exponent.empty();
    const bool isTooLong = isExpanded && exponent > mostExpandedDigits - long(number.digits.size());
    return exponent < 0 || isTooLong ? -1 : exponent;
}

}

NumberValue ReadNumber(std::string_view text)
{
    NumberValue value{NumberValue::Integer, 0, 0, {}};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value.integer);
    if (error == std::errc() && end == text.data() + text.size())
        return value;

    NumberSyntax number;
    if (!ParseNumberSyntax(text, number))
        return {};
    const long zeros = zerosToAppend(number);
    if (zeros < 0)
        return realValue(text, number);
    if (number.base == 10 && zeros == 0)
        return integerValue(number.digits, number.negative);
    const std::string digits = std::string(number.digits) + std::string(std::size_t(zeros), '0');
    return integerValue(DecimalInteger(digits, number.base), number.negative);
}

ExprRef MakeIntegerExpr(std::int64_t value)
{
    if (value == std::int32_t(value))
        return MakeIntegerExpr(int(value));
    return ExprTable::text(ExprKind::BigInteger, std::to_string(value));
}

ExprRef MakeNumberExpr(std::string_view text)
{
    const NumberValue value = ReadNumber(text);
    switch (value.kind) {
    case NumberValue::Integer:
        return MakeIntegerExpr(value.integer);
    case NumberValue::Real:
        return MakeRealExpr(value.real);
    case NumberValue::LongInteger:
        return ExprTable::text(ExprKind::BigInteger, value.text);
    case NumberValue::PreciseReal:
        return ExprTable::text(ExprKind::BigReal, value.text);
    default:
        return nullptr;
    }
}

ExprRef NumberFromExactText(std::string_view text, bool integer)
{
    ExprRef number = MakeNumberExpr(text);
    if (!number || (number->isMachineInteger() || number->kind() == ExprKind::BigInteger) != integer)
        return nullptr;
    char buffer[LongestMachineNumber];
    return WriteNumber(number.get(), buffer) == text ? number : nullptr;
}

std::string_view WriteMachineInteger(int value, char (&buffer)[LongestMachineNumber])
{
    return {buffer, std::size_t(std::to_chars(buffer, buffer + sizeof buffer, value).ptr - buffer)};
}

std::string_view WriteMachineReal(double value, char (&buffer)[LongestMachineNumber])
{
    if (std::isnan(value))
        return "Indeterminate";
    if (std::isinf(value))
        return value > 0 ? "Infinity" : "DirectedInfinity[-1]";
    return {buffer, std::size_t(WriteRealText(value, PrecisionMark::BeyondSixteenDigits, buffer))};
}

std::string_view WriteNumber(ExprObject const* number, char (&buffer)[LongestMachineNumber])
{
    if (number->isMachineInteger())
        return WriteMachineInteger(number->integerValue(), buffer);
    return number->isMachineReal() ? WriteMachineReal(number->realValue(), buffer) : AsText(number)->view();
}
