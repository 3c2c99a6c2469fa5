#include "Boxes/Tokens/ShownNumber.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Synaptor/NumberText.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

namespace {

constexpr int MostDigitsShown = 100'000;
// A smaller or larger exponent gets a power of ten.
constexpr int LargestPlainExponent = 5;

// Digits from the first that is not 0 on: d.ddd × 10^exponent.
struct Decimal
{
    std::string digits;
    long exponent = 0;
};

std::optional<Decimal> readDecimal(NumberSyntax const& number)
{
    Decimal decimal;
    if (!number.exponent.empty()) {
        const std::string_view text = number.exponent.substr(number.exponent.front() == '+');
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), decimal.exponent);
        if (error != std::errc() || std::abs(decimal.exponent) > INT32_MAX / 2)
            return std::nullopt;
    }
    const std::size_t point = std::min(number.digits.find('.'), number.digits.size());
    decimal.digits = number.digits.substr(0, point);
    if (point < number.digits.size())
        decimal.digits += number.digits.substr(point + 1);
    const std::size_t zeros = std::min(decimal.digits.find_first_not_of('0'), decimal.digits.size());
    decimal.digits.erase(0, zeros);
    decimal.exponent += long(point) - long(zeros) - 1;
    if (decimal.digits.empty())
        decimal.exponent = 0;
    return decimal;
}

// The number of digits that the marks ask for; none when they do not say.
std::optional<double> markedDigits(NumberSyntax const& number, Decimal const& decimal)
{
    const bool isAccuracy = number.precision.starts_with("``");
    const std::string_view amount =
        number.precision.substr(std::min<std::size_t>(number.precision.size(), isAccuracy ? 2 : 1));
    if (amount.empty())
        return std::nullopt;
    NumberSyntax syntax;
    const double marked = ParseNumberSyntax(amount, syntax) ? NearestDouble(syntax) : 0;
    if (decimal.digits.empty())
        return isAccuracy ? 0 : marked;
    if (isAccuracy)
        return std::floor(marked) + double(decimal.exponent) + 1;
    // A precision of 2 is one part in 100, which is less than two digits of 9.9 say.
    const std::string leading = decimal.digits.substr(0, 17);
    const double mantissa = std::stod(leading.substr(0, 1) + "." + leading.substr(1) + "0");
    constexpr double rounding = 4.440892098500626e-15;
    return std::floor(marked - std::log10(mantissa) + 1 - rounding);
}

// Keeps that many digits, the last one rounded. A number of nines gets one more place.
void round(Decimal& decimal, std::size_t count)
{
    if (decimal.digits.size() <= count)
        return;
    const bool carries = decimal.digits[count] > '4';
    decimal.digits.resize(count);
    if (!carries)
        return;
    const std::size_t last = decimal.digits.find_last_not_of('9');
    if (last == std::string::npos) {
        decimal.digits.assign(count, '0');
        decimal.digits.front() = '1';
        ++decimal.exponent;
        return;
    }
    ++decimal.digits[last];
    std::fill(decimal.digits.begin() + long(last) + 1, decimal.digits.end(), '0');
}

std::u16string widened(std::string_view text)
{
    return {text.begin(), text.end()};
}

}

ShownNumber ShowNumber(std::u16string_view source, int mostDigits)
{
    const ShownNumber asWritten{std::u16string(source), 0, true};
    const std::string text(source.begin(), source.end());
    NumberSyntax number;
    if (text.find("^^") != text.npos || !ParseNumberSyntax(text, number))
        return asWritten;
    std::optional<Decimal> decimal = readDecimal(number);
    if (!decimal)
        return asWritten;

    const std::optional<double> marked = markedDigits(number, *decimal);
    const double wanted = marked.value_or(std::max(mostDigits, 1));
    if (wanted > MostDigitsShown) {
        ReportError(TextResource::QEnumberTooLong);
        return asWritten;
    }
    // Not one digit is certain: only the size is known.
    if (wanted < 1)
        return {u"0.", int(decimal->exponent - long(std::max(wanted, -1e9))), false};

    round(*decimal, std::size_t(wanted));
    std::string& digits = decimal->digits;
    const bool isPlain = std::abs(decimal->exponent) <= LargestPlainExponent;
    if (marked)
        digits.resize(std::size_t(wanted), '0');
    else
        digits.erase(std::min(digits.find_last_not_of('0') + 1, digits.size()));
    if (digits.empty())
        return {u"0.", 0, false};
    const auto whole = std::size_t(std::max(decimal->exponent, 0L)) + 1;
    if (!marked && isPlain && digits.size() < whole)
        digits.resize(whole, '0');

    if (!isPlain || digits.size() < whole)
        return {widened(digits.insert(1, ".")), int(decimal->exponent), false};
    if (decimal->exponent < 0)
        return {u"0." + std::u16string(std::size_t(-decimal->exponent - 1), u'0') + widened(digits), 0,
                false};
    return {widened(digits.insert(whole, ".")), 0, false};
}
