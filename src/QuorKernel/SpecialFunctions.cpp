#include "QuorKernel/SpecialFunctions.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <limits>
#include <numbers>
#include <utility>

namespace {

using Complex = std::complex<double>;
constexpr double pi = std::numbers::pi, none = std::numeric_limits<double>::quiet_NaN();
constexpr Complex i(0, 1);

// From 0 to x, by Gauss's rule for pieces within which the function turns by a radian or so.
template <class Function>
auto integralTo(double x, double radians, Function function)
{
    constexpr double places[] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267,
                                 0.9602898564975363};
    constexpr double weights[] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745,
                                  0.1012285362903763};
    if (x == 0)
        return decltype(function(x))(0);
    const double count = 1 + std::floor(std::abs(radians)), half = x / count / 2;
    decltype(function(x)) sum = 0;
    for (double middle = half, piece = 0; piece < count; ++piece, middle = (2 * piece + 1) * half)
        for (int k = 0; k < 4; ++k)
            sum += weights[k] * (function(middle - places[k] * half) + function(middle + places[k] * half));
    return sum * half;
}

// t^(a - 1) e^(i t) from z to infinity, where z is large.
Complex waveBeyond(double a, double z)
{
    Complex term = i * std::pow(z, a - 1) * std::polar(1., z), sum = 0;
    for (int n = 1; std::abs(term) > 1e-17 && n < z; ++n) {
        sum += term;
        term *= i * (a - n) / z;
    }
    return sum;
}
constexpr double large = 40;

// C(x) + i S(x)
Complex fresnel(double x)
{
    const double angle = pi * x * x / 2;
    return angle > large ? std::copysign(1., x) * ((1. + i) / 2. - waveBeyond(0.5, angle) / std::sqrt(2 * pi))
                         : integralTo(x, angle, [](double t) { return std::polar(1., pi * t * t / 2); });
}

// By means of two numbers, which come together fast.
std::pair<double, double> ellipticOfBothKinds(double m)
{
    double a = 1, b = std::sqrt(1 - m), sum = m / 2;
    for (double weight = 1; std::abs(a - b) > 1e-9 * a; weight *= 2) {
        const double half = (a - b) / 2;
        sum += weight * half * half;
        b = std::sqrt(a * b);
        a -= half;
    }
    const double first = pi / (a + b);
    return {first, first * (1 - sum)};
}

}

double SineIntegral(double x)
{
    return std::abs(x) > large ? std::copysign(pi / 2 - waveBeyond(0, std::abs(x)).imag(), x)
                               : integralTo(x, x, [](double t) { return std::sin(t) / t; });
}

double CosineIntegral(double x)
{
    return x <= 0      ? none
           : x > large ? -waveBeyond(0, x).real()
                       : std::numbers::egamma + std::log(x) -
                             integralTo(x, x, [](double t) { return 2 * std::pow(std::sin(t / 2), 2) / t; });
}

double FresnelSine(double x)
{
    return fresnel(x).imag();
}

double FresnelCosine(double x)
{
    return fresnel(x).real();
}

double ImaginaryErrorFunction(double x)
{
    constexpr double largest = 26.7;
    return std::abs(x) > largest
               ? none
               : 2 / std::sqrt(pi) * integralTo(x, 2 * x * x, [](double t) { return std::exp(t * t); });
}

// From 0 on, Newton's steps never go too far, as erf bends down there.
double InverseErrorFunction(double x)
{
    if (std::abs(x) >= 1)
        return none;
    double y = 0, step = 1;
    for (int i = 0; i < 100 && step > 1e-16 * y; ++i) {
        step = (std::abs(x) - std::erf(y)) * std::sqrt(pi) / 2 * std::exp(y * y);
        y += step;
    }
    return std::copysign(y, x);
}

double LogarithmicIntegral(double x)
{
    return x < 0 || x == 1 ? none : x == 0 ? 0 : std::expint(std::log(x));
}

double EllipticK(double m)
{
    return m < 1 ? ellipticOfBothKinds(m).first : none;
}

double EllipticE(double m)
{
    return m < 1 ? ellipticOfBothKinds(m).second : m == 1 ? 1 : none;
}

double EllipticF(double angle, double m)
{
    return m < 0 || m >= 1 ? none : std::ellint_1(std::sqrt(m), angle);
}

// w e^w = x, by Halley's steps.
double ProductLogarithm(double x)
{
    if (x < -1 / std::numbers::e)
        return none;
    double w = x < 1 ? std::sqrt(2 * std::max(0., std::numbers::e * x + 1)) - 1 : std::log(x);
    for (int step = 0; step < 20 && w != -1; ++step) {
        const double power = std::exp(w), miss = w * power - x;
        w -= miss / (power * (w + 1) - (w + 2) * miss / (2 * w + 2));
    }
    return w;
}
