#include "Foundation/Time1900.h"

#include <chrono>
#include <ctime>

double GetCurrentTime1900()
{
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return UnixTimeTo1900Time(std::chrono::duration<double>(now).count());
}

double GetSteadyTime1900()
{
    // While the machine sleeps time passes, too, which the clock of std::chrono does not count.
    const auto secondsRunning = [] {
        std::timespec now = {};
        clock_gettime(CLOCK_BOOTTIME, &now);
        return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
    };
    static const double start = GetCurrentTime1900() - secondsRunning();
    return start + secondsRunning();
}
