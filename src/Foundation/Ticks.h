// The program's clock for short times: sixtieths of a second since it started. It wraps after two years.
#pragma once

#include <chrono>
#include <cstdint>

constexpr int TicksPerSecond = 60;

inline std::uint32_t TickCount()
{
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, TicksPerSecond>>;
    static const auto start = std::chrono::steady_clock::now();
    return std::uint32_t(std::chrono::duration_cast<Ticks>(std::chrono::steady_clock::now() - start).count());
}
