// Times as notebooks store them: seconds since the beginning of 1900.
#pragma once

constexpr double UnixTimeTo1900Time(double seconds)
{
    return seconds + 2208988800.0;
}
// With its fraction, as the clock says: for what is stored or told.
double GetCurrentTime1900();
// For what waits, runs or is compared in this program: it goes on evenly when somebody sets the clock.
double GetSteadyTime1900();
