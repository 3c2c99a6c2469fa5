#include "Foundation/Time1900.h"

#include <chrono>

double GetCurrentTime1900()
{
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return UnixTimeTo1900Time(std::chrono::duration<double>(now).count());
}
