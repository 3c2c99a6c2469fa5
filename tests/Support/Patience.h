// How long tests wait for what must happen: long enough on a machine where everybody builds.
#pragma once

#include <chrono>
#include <ctime>
#include <thread>

namespace test {

inline constexpr std::chrono::seconds Patience{60};

// Waits for what comes without the main loop. False when it never does.
template <class Condition>
bool eventually(Condition condition)
{
    const auto end = std::chrono::steady_clock::now() + Patience;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

// What the processor has spent on the call, however busy it is with others.
template <class Call>
double secondsOfWork(Call call)
{
    const std::clock_t start = std::clock();
    call();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

}
