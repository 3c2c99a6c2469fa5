#pragma once

#include <chrono>
#include <ctime>

// Time of the processor that this thread has used. A busy machine does not lengthen it.
inline std::chrono::nanoseconds WorkTime()
{
    timespec work{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &work);
    return std::chrono::seconds(work.tv_sec) + std::chrono::nanoseconds(work.tv_nsec);
}
