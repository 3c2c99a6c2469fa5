// Dates and times as people read them, laid out by the text resources.
#pragma once

#include <ctime>
#include <string>

enum class TextResource : int;

struct DateParts
{
    int year = 1970;
    int month = 1; // from 1
    int day = 1;
    int weekday = 5; // Sunday is 1
    int hour = 0;
    int minute = 0;
    int second = 0;
};

// Local time.
DateParts DatePartsOfTime(std::time_t time);
// Midnight of a day, with its weekday.
DateParts DatePartsOfDay(int year, int month, int day);

// The format is a list of symbols (Month, MonthName, Year, Hour …) and texts.
std::string FormatDate(TextResource format, DateParts const& date);
std::string FormatToday(TextResource format);
std::string FormatTime();
