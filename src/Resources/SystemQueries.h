// What the program asks the machine about itself: names, dates, colours.
#pragma once

#include "Foundation/TextResourceNames.h"

#include <string>
#include <string_view>

// The words that qualify variants of resource files and stand in path tokens.
inline constexpr std::string_view FESystemFamily = "Macintosh";
inline constexpr std::string_view FESystemName = "MacOSX";

std::string const& FEGetSystemID(); // "Linux x86_64 (64-bit)"
std::string const& FEGetProcessorType();
std::string const& FEGetMachineName();
std::string const& FEGetDomainName();
std::string const& FEGetMachineAddress();
std::string const& FEGetUserName();
std::string const& FEGetUserFullName();

struct DateParts
{
    int year = 0;
    int month = 1; // from 1
    int day = 1;
    int weekday = 1; // Sunday is 1
    int hour = 0;
    int minute = 0;
    int second = 0;
};
DateParts FETimeParts(long time);
double FEGetCurrentTime();
double FEGetTimeZone(); // hours east of UTC, with daylight saving

// A date by one of the formats among the text resources.
std::string FEFormatDate(TextResource format, int year, int month, int day);
std::string FEFormatToday(TextResource format);
std::string FEFormatTime();

struct SystemColor
{
    unsigned short red, green, blue;
};
SystemColor FEGetSystemColor(std::string_view name);
