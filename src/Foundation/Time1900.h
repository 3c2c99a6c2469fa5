// Times as notebooks store them: seconds since the beginning of 1900.
#pragma once

constexpr double UnixTimeTo1900Time(double seconds)
{
    return seconds + 2208988800.0;
}
// With its fraction.
double GetCurrentTime1900();
