// How a benchmark states its lines. Each compares our way with one that a reader knows, in the same run.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <string>
#include <unistd.h>

namespace bench {

// Keeps the compiler from dropping a result nobody reads.
template <class T>
inline void keep(T const& value)
{
    asm volatile("" : : "r,m"(value) : "memory");
}

// Pages that were touched: large blocks reserve more addresses than they use.
inline double residentBytes()
{
    long reserved = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> reserved >> resident;
    return double(resident * sysconf(_SC_PAGESIZE));
}

inline std::string durationText(double seconds)
{
    char text[32];
    const bool nano = seconds < 1e-6, micro = seconds < 1e-3, milli = seconds < 1;
    std::snprintf(text, sizeof text, "%.4g %s",
                  seconds * (nano    ? 1e9
                             : micro ? 1e6
                             : milli ? 1e3
                                     : 1),
                  nano    ? "ns"
                  : micro ? "us"
                  : milli ? "ms"
                          : "s");
    return text;
}

inline void printLine(std::string const& what, std::string const& ours, std::string const& reference,
                      double ratio, double bound)
{
    std::printf("%-58s %12s %12s %7.2f %7.2f%s\n", what.c_str(), ours.c_str(), reference.c_str(), ratio,
                bound, ratio > bound ? " *" : "");
    std::fflush(stdout);
}

template <class Work>
double secondsFor(Work& work, long times)
{
    const auto start = std::chrono::steady_clock::now();
    for (long i = 0; i < times; ++i)
        work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / double(times);
}

template <class Work>
double bestOf(int rounds, Work work)
{
    double best = 1e300;
    for (int i = 0; i < rounds; ++i)
        best = std::min(best, secondsFor(work, 1));
    return best;
}

// Runs both in turns and prints the best time of each for one of `items`: what disturbs a run on a busy
// machine only ever makes it longer, so a line beyond its bound gets more rounds. The bound is the largest
// ratio of our time to the reference's.
template <class Ours, class Reference>
double compare(std::string const& what, double bound, Ours ours, Reference reference, double items = 1)
{
    constexpr int rounds = 30;
    constexpr double roundSeconds = 0.007;
    const auto timesFor = [](auto& work) {
        const double first = secondsFor(work, 1), second = secondsFor(work, 1);
        return std::max(1L, long(roundSeconds / std::max(std::min(first, second), 1e-9)));
    };
    const long oursTimes = timesFor(ours), referenceTimes = timesFor(reference);
    double best = 1e300, referenceBest = 1e300;
    for (int i = 0; i < rounds || (i < 4 * rounds && best > bound * referenceBest); ++i) {
        best = std::min(best, secondsFor(ours, oursTimes));
        referenceBest = std::min(referenceBest, secondsFor(reference, referenceTimes));
    }
    const double ratio = best / referenceBest;
    printLine(what, durationText(best / items), durationText(referenceBest / items), ratio, bound);
    return ratio;
}

// A plain figure beside the most it may be.
inline void limit(std::string const& what, double value, double most, char const* unit)
{
    char ours[32], reference[32];
    std::snprintf(ours, sizeof ours, "%.4g %s", value, unit);
    std::snprintf(reference, sizeof reference, "%.4g %s", most, unit);
    printLine(what, ours, reference, value / most, 1);
}

}
