#include "Synaptor/NumberText.h"

#include "Synaptor/DecimalScaling.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>
#include <vector>

namespace {

constexpr char PrecisionMarkCharacter = '`';
constexpr int MostMachineDigits = 17;

bool IsDecimalDigit(char character)
{
    return character >= '0' && character <= '9';
}

int DigitValue(char character)
{
    if (IsDecimalDigit(character))
        return character - '0';
    const char letter = char(character | 0x20);
    return letter >= 'a' && letter <= 'z' ? letter - 'a' + 10 : std::numeric_limits<int>::max();
}

// Blanks inside a number, and a backslash that continues it on the next line, mean nothing.
std::string WithoutBlanks(std::string_view text)
{
    std::string dense;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == ' ' || text[i] == '\t')
            continue;
        if (text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == '\n' || text[i + 1] == '\r')) {
            i += text.substr(i + 1, 2) == "\r\n" ? 2 : 1;
            continue;
        }
        dense += text[i];
    }
    return dense;
}

// Takes what matches off the front of a text.
class Scanner
{
public:
    explicit Scanner(std::string_view text) : rest(text) {}

    bool atEnd() const { return rest.empty(); }
    bool next(std::string_view wanted) const { return rest.starts_with(wanted); }

    bool take(std::string_view wanted)
    {
        if (!next(wanted))
            return false;
        rest.remove_prefix(wanted.size());
        return true;
    }

    bool takeSign()
    {
        const bool negative = next("-");
        if (negative || next("+"))
            rest.remove_prefix(1);
        return negative;
    }

    // Digits of the base with at most one point among them; empty when there is no digit.
    std::string_view takeDigits(int base, bool pointAllowed)
    {
        std::size_t length = 0;
        bool point = false, digit = false;
        for (; length < rest.size(); ++length) {
            if (DigitValue(rest[length]) < base)
                digit = true;
            else if (rest[length] == '.' && pointAllowed && !point)
                point = true;
            else
                break;
        }
        if (!digit)
            return {};
        const std::string_view taken = rest.substr(0, length);
        rest.remove_prefix(length);
        return taken;
    }

    std::string_view since(std::string_view start) const
    {
        return start.substr(0, start.size() - rest.size());
    }
    std::string_view remaining() const { return rest; }

private:
    std::string_view rest;
};

int CountSignificantDigits(std::string_view digits)
{
    const std::size_t first = digits.find_first_not_of("0.");
    if (first == std::string_view::npos)
        return 0;
    return int(std::count_if(digits.begin() + long(first), digits.end(), IsDecimalDigit));
}

// The power of ten of the first significant digit, without an exponent.
long LeadingPower(std::string_view digits)
{
    const long point = long(std::min(digits.find('.'), digits.size()));
    const long first = long(digits.find_first_not_of("0."));
    return first < point ? point - first - 1 : point - first;
}

long ClampedExponent(std::string_view text)
{
    constexpr long limit = 1L << 40;
    if (text.empty())
        return 0;
    const bool negative = text.front() == '-';
    if (negative || text.front() == '+')
        text.remove_prefix(1);
    long value = 0;
    for (char digit : text)
        value = std::min(limit, value * 10 + (digit - '0'));
    return negative ? -value : value;
}

double NearestDecimalDouble(std::string_view digits, long exponent)
{
    if (CountSignificantDigits(digits) == 0)
        return 0;
    const long power = LeadingPower(digits) + exponent;
    if (power > std::numeric_limits<double>::max_exponent10)
        return std::numeric_limits<double>::infinity();
    if (power < std::numeric_limits<double>::min_exponent10 - std::numeric_limits<double>::digits10 - 2)
        return 0;

    std::string scaled;
    if (exponent != 0) {
        scaled.append(digits).append("e").append(std::to_string(exponent));
        digits = scaled;
    }
    double value = 0;
    const auto result = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    if (result.ec == std::errc::result_out_of_range)
        return power > 0 ? std::numeric_limits<double>::infinity() : 0;
    return value;
}

// An unsigned integer of any size, just far enough for changes of base.
class LargeInteger
{
public:
    void multiplyAndAdd(std::uint32_t factor, std::uint32_t summand)
    {
        std::uint64_t carry = summand;
        for (std::uint32_t& word : words) {
            carry += std::uint64_t(word) * factor;
            word = std::uint32_t(carry);
            carry >>= 32;
        }
        if (carry)
            words.push_back(std::uint32_t(carry));
    }

    std::uint32_t divide(std::uint32_t divisor)
    {
        std::uint64_t remainder = 0;
        for (std::size_t i = words.size(); i-- > 0;) {
            remainder = remainder << 32 | words[i];
            words[i] = std::uint32_t(remainder / divisor);
            remainder %= divisor;
        }
        while (!words.empty() && words.back() == 0)
            words.pop_back();
        return std::uint32_t(remainder);
    }

    void appendZeroWords(long count) { words.insert(words.begin(), std::size_t(count), 0); }
    bool isZero() const { return words.empty(); }

    // The nearest double to this integer × 2^exponent; `inexact` says that a little more was cut off.
    double scaled(long exponent, bool inexact) const
    {
        const std::size_t dropped = words.size() - std::min<std::size_t>(words.size(), 3);
        unsigned __int128 top = 0;
        for (std::size_t i = words.size(); i-- > dropped;)
            top = top << 32 | words[i];
        for (std::size_t i = 0; i < dropped; ++i)
            inexact |= words[i] != 0;
        exponent += 32 * long(dropped);
        for (; top >> 64; top >>= 1, ++exponent)
            inexact |= (top & 1) != 0;
        return std::ldexp(double(std::uint64_t(top) | std::uint64_t(inexact)), int(exponent));
    }

private:
    std::vector<std::uint32_t> words; // the lowest first, no zeros at the end
};

LargeInteger ReadLargeInteger(std::string_view digits, int base)
{
    LargeInteger value;
    std::uint32_t factor = 1, chunk = 0;
    for (char character : digits) {
        chunk = chunk * std::uint32_t(base) + std::uint32_t(DigitValue(character));
        factor *= std::uint32_t(base);
        if (factor > std::numeric_limits<std::uint32_t>::max() / 36) {
            value.multiplyAndAdd(factor, chunk);
            factor = 1;
            chunk = 0;
        }
    }
    value.multiplyAndAdd(factor, chunk);
    return value;
}

double NearestBasedDouble(std::string_view text, int base, long exponent)
{
    constexpr double farBeyondDoubles = 2200;
    constexpr std::size_t moreDigitsThanMatter = 1200;

    std::string digits;
    if (const std::size_t point = text.find('.'); point != std::string_view::npos) {
        exponent -= long(text.size() - point - 1);
        digits.append(text.substr(0, point)).append(text.substr(point + 1));
    } else {
        digits = text;
    }
    digits.erase(0, digits.find_first_not_of('0'));
    if (digits.empty())
        return 0;

    bool inexact = false;
    if (digits.size() > moreDigitsThanMatter) {
        inexact = digits.find_first_not_of('0', moreDigitsThanMatter) != std::string::npos;
        exponent += long(digits.size() - moreDigitsThanMatter);
        digits.resize(moreDigitsThanMatter);
    }
    const double bits = (double(digits.size()) + double(exponent)) * std::log2(base);
    if (bits > farBeyondDoubles)
        return std::numeric_limits<double>::infinity();
    if (bits < -farBeyondDoubles)
        return 0;

    LargeInteger value = ReadLargeInteger(digits, base);
    for (; exponent > 0; --exponent)
        value.multiplyAndAdd(std::uint32_t(base), 0);
    // Enough zeros below that the quotient keeps more bits than a double has.
    const long zeroWords = exponent < 0 ? long(double(-exponent) * std::log2(base) / 32) + 4 : 0;
    value.appendZeroWords(zeroWords);
    for (; exponent < 0; ++exponent)
        inexact |= value.divide(std::uint32_t(base)) != 0;
    return value.scaled(-32 * zeroWords, inexact);
}

struct DigitRun
{
    const char* end;
    std::uint64_t value;
};

// Adds digits to those before them, eight at a time.
DigitRun ReadDigits(const char* at, const char* end, std::uint64_t value)
{
    for (; end - at >= 8; at += 8) {
        std::uint64_t eight; // the first digit in the lowest byte
        std::memcpy(&eight, at, sizeof eight);
        eight ^= 0x3030303030303030; // digits become their values
        if ((eight | (eight + 0x7676767676767676)) & 0x8080808080808080)
            break;
        // Neighbours join: pairs, then fours, then all of them.
        eight = eight * 10 + (eight >> 8);
        eight = ((eight & 0x000000FF000000FF) * 0x000F424000000064 +
                 (eight >> 16 & 0x000000FF000000FF) * 0x0000271000000001) >>
                32;
        value = value * 100'000'000 + std::uint32_t(eight);
    }
    for (; at != end && IsDecimalDigit(*at); ++at)
        value = value * 10 + std::uint64_t(*at - '0');
    return {at, value};
}

// Reads what nearly all numbers are: up to 19 digits, perhaps with a mark and an exponent, that make a double
// of full precision. False for any other text.
bool ReadUsualReal(std::string_view text, double& value)
{
    constexpr int mostDigits = 19;
    const char* const end = text.data() + text.size();
    const bool negative = text.starts_with('-');
    const char* const first = text.data() + negative;

    // Before the point there are mostly few digits.
    DigitRun digits{first, 0};
    for (; digits.end != end && IsDecimalDigit(*digits.end); ++digits.end)
        digits.value = digits.value * 10 + std::uint64_t(*digits.end - '0');
    int count = int(digits.end - first), power = 0;
    if (digits.end != end && *digits.end == '.') {
        const char* const fraction = digits.end + 1;
        digits = ReadDigits(fraction, end, digits.value);
        power = int(fraction - digits.end);
        count -= power;
    }
    if (digits.value == 0)
        return false;
    for (const char* zero = first; *zero == '0' || *zero == '.'; ++zero)
        count -= *zero == '0';

    const char* at = digits.end;
    const bool marked = at != end && *at == PrecisionMarkCharacter;
    at += marked;
    if (count > (marked ? mostDigits : MostMachineDigits))
        return false;
    if (end - at > 2 && at[0] == '*' && at[1] == '^') {
        const bool negativeExponent = at[2] == '-';
        const char* const start = at + 2 + negativeExponent;
        int exponent = 0;
        for (at = start; at != end && IsDecimalDigit(*at) && at - start < 4; ++at)
            exponent = exponent * 10 + (*at - '0');
        if (at == start)
            return false;
        power += negativeExponent ? -exponent : exponent;
    }
    return at == end && ScaleDecimal(digits.value, power, negative, value);
}

}

int WriteRealText(double value, PrecisionMark mark, char* text)
{
    if (!std::isfinite(value)) {
        const std::string_view name = std::isnan(value) ? "NaN" : value < 0 ? "-Infinity" : "Infinity";
        *std::copy(name.begin(), name.end(), text) = 0;
        return int(name.size());
    }

    char shortest[32]; // d.ddde±dd, or three digits of exponent
    const char* const end =
        std::to_chars(shortest, std::end(shortest), std::fabs(value), std::chars_format::scientific).ptr;
    const char* exponent = end - (end[-4] == 'e' ? 2 : 3);
    const int count = std::max(1, int(exponent - shortest) - 3);
    int power = 0;
    for (const char* digit = exponent; digit != end; ++digit)
        power = power * 10 + (*digit - '0');
    const bool small = exponent[-1] == '-';
    if (small)
        power = -power;
    char* const digits = shortest + 1;
    digits[0] = shortest[0];

    char* at = text;
    // A copy of a fixed size is faster. What it writes beyond the digits is written over.
    const auto putDigits = [&](int from, int to) {
        std::memcpy(at, digits + from, MostMachineDigits);
        at += to - from;
    };
    const auto putMark = [&] {
        if (mark == PrecisionMark::Always || (mark == PrecisionMark::BeyondSixteenDigits && count > 16))
            *at++ = PrecisionMarkCharacter;
    };
    if (value < 0)
        *at++ = '-';
    if (power >= -5 && power < 0) {
        std::memcpy(at, "0.0000", 6);
        at += 1 - power;
        putDigits(0, count);
        putMark();
    } else if (power >= 0 && power < 6) {
        std::memset(digits + count, '0', 6);
        putDigits(0, power + 1);
        *at++ = '.';
        putDigits(power + 1, std::max(power + 1, count));
        putMark();
    } else {
        putDigits(0, 1);
        *at++ = '.';
        putDigits(1, count);
        putMark();
        *at++ = '*';
        *at++ = '^';
        if (small)
            *at++ = '-';
        exponent += *exponent == '0';
        std::memcpy(at, exponent, 3);
        at += end - exponent;
    }
    *at = 0;
    return int(at - text);
}

RealReading ReadRealText(std::string_view text, double& value)
{
    if (ReadUsualReal(text, value))
        return RealReading::Read;
    std::string dense;
    if (text.find_first_of(" \t\\") != std::string_view::npos) {
        dense = WithoutBlanks(text);
        text = dense;
    }

    Scanner scanner(text);
    const bool negative = scanner.takeSign();
    const std::string_view digits = scanner.takeDigits(10, true);
    if (digits.empty())
        return RealReading::Malformed;

    const bool marked = scanner.take("`");
    if (marked && !scanner.atEnd() && !scanner.next("*^")) {
        const bool ownPrecision =
            std::string_view("0123456789.+-`").find(scanner.remaining().front()) != std::string_view::npos;
        return ownPrecision ? RealReading::NotMachine : RealReading::Malformed;
    }
    long exponent = 0;
    if (scanner.take("*^")) {
        const std::string_view start = scanner.remaining();
        scanner.takeSign();
        if (scanner.takeDigits(10, false).empty())
            return RealReading::Malformed;
        exponent = ClampedExponent(scanner.since(start));
    }
    if (!scanner.atEnd())
        return RealReading::Malformed;

    const int significant = CountSignificantDigits(digits);
    if (!marked && significant > MostMachineDigits)
        return RealReading::NotMachine;
    const double magnitude = NearestDecimalDouble(digits, exponent);
    if (std::isinf(magnitude))
        return RealReading::Overflow;
    if (magnitude == 0 && significant > 0)
        return RealReading::Underflow;
    value = negative && significant > 0 ? -magnitude : magnitude;
    return magnitude != 0 && magnitude < std::numeric_limits<double>::min() ? RealReading::Subnormal
                                                                            : RealReading::Read;
}

bool ParseNumberSyntax(std::string_view text, NumberSyntax& number)
{
    number = {};
    Scanner scanner(text);
    number.negative = scanner.takeSign();

    Scanner based = scanner;
    const std::string_view baseDigits = based.takeDigits(10, false);
    if (!baseDigits.empty() && based.take("^^")) {
        const long base = ClampedExponent(baseDigits);
        if (base < 2 || base > 36)
            return false;
        number.base = int(base);
        scanner = based;
    }
    number.digits = scanner.takeDigits(number.base, true);
    if (number.digits.empty())
        return false;
    number.hasPoint = number.digits.find('.') != std::string_view::npos;

    const std::string_view precisionStart = scanner.remaining();
    if (scanner.take("`")) {
        const bool isAccuracy = scanner.take("`");
        const std::string_view amountStart = scanner.remaining();
        scanner.takeSign();
        const bool hasSign = scanner.remaining().size() != amountStart.size();
        if (scanner.takeDigits(10, true).empty() && (isAccuracy || hasSign))
            return false;
        number.precision = scanner.since(precisionStart);
    }
    if (scanner.take("*^")) {
        const std::string_view exponentStart = scanner.remaining();
        scanner.takeSign();
        if (scanner.takeDigits(10, false).empty())
            return false;
        number.exponent = scanner.since(exponentStart);
    }
    return scanner.atEnd();
}

double NearestDouble(NumberSyntax const& number)
{
    const long exponent = ClampedExponent(number.exponent);
    const double magnitude = number.base == 10 ? NearestDecimalDouble(number.digits, exponent)
                                               : NearestBasedDouble(number.digits, number.base, exponent);
    return number.negative ? -magnitude : magnitude;
}

std::string DecimalInteger(std::string_view digits, int base)
{
    constexpr std::uint32_t billion = 1'000'000'000;
    if (base == 10) {
        const std::size_t first = digits.find_first_not_of('0');
        return first == std::string_view::npos ? "0" : std::string(digits.substr(first));
    }

    LargeInteger value = ReadLargeInteger(digits, base);
    std::string reversed;
    do {
        std::uint32_t group = value.divide(billion);
        for (int i = 0; i < 9 && (group || !value.isZero()); ++i, group /= 10)
            reversed += char('0' + group % 10);
    } while (!value.isZero());
    std::reverse(reversed.begin(), reversed.end());
    return reversed.empty() ? "0" : reversed;
}
