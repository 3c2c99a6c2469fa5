#include "Synaptor/DecimalScaling.h"

#include "Synaptor/PowersOfFive.h"

#include <bit>

namespace {

constexpr int MantissaBits = 52;
constexpr int ExponentBias = 1023;
constexpr int LargestExponent = 2046;
constexpr int SpareBits = 64 - MantissaBits - 3; // of a product, below what decides the rounding

struct Product
{
    std::uint64_t high, low;
};

Product multiply(std::uint64_t a, std::uint64_t b)
{
    const auto product = static_cast<unsigned __int128>(a) * b;
    return {std::uint64_t(product >> 64), std::uint64_t(product)};
}

// The leading bits of the integer times the power of five. The second half of the power only matters when the
// bits that it can change reach up to those that decide.
Product scale(std::uint64_t integer, PowerOfFive const& power)
{
    constexpr std::uint64_t undecided = (std::uint64_t(1) << SpareBits) - 1;
    Product product = multiply(integer, power.high);
    if ((product.high & undecided) == undecided) {
        const std::uint64_t more = multiply(integer, power.low).high;
        product.low += more;
        product.high += product.low < more;
    }
    return product;
}

// How many bits 10^power has, less one.
int binaryExponentOf(int power)
{
    return (217706 * power) >> 16;
}

}

bool ScaleDecimal(std::uint64_t integer, int power, bool negative, double& value)
{
    if (integer == 0 || power < SmallestPowerOfFive || power > LargestPowerOfFive)
        return false;
    const int leadingZeros = std::countl_zero(integer);
    const Product product = scale(integer << leadingZeros, PowersOfFive[power - SmallestPowerOfFive]);
    const bool isInexact = power < -27 || power > 55;
    if (product.low == UINT64_MAX && isInexact)
        return false;

    const int topBit = int(product.high >> 63);
    const int exponent = binaryExponentOf(power) + 63 + topBit - leadingZeros + ExponentBias;
    if (exponent <= 0 || exponent >= LargestExponent)
        return false;
    // One bit more than the mantissa has, to round by.
    std::uint64_t bits = product.high >> (topBit + SpareBits);
    const bool isHalfway = product.low <= 1 && power >= -4 && power <= 23 && (bits & 3) == 1 &&
                           bits << (topBit + SpareBits) == product.high;
    if (isHalfway)
        bits &= ~std::uint64_t(1); // to the even neighbour
    bits = (bits + (bits & 1)) >> 1;
    // A mantissa that was rounded up to the next power of two carries into the exponent by itself.
    value = std::bit_cast<double>((std::uint64_t(negative) << 63) +
                                  (std::uint64_t(exponent - 1) << MantissaBits) + bits);
    return true;
}
