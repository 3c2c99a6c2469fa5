#include "Resources/Dates.h"

#include "Expressions/ExprObject.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/ResourceExpressions.h"

#include <algorithm>
#include <cstdio>
#include <optional>

namespace {

std::string number(int value)
{
    return std::to_string(value);
}

std::string twoDigits(int value)
{
    char text[16];
    std::snprintf(text, sizeof text, "%02d", value);
    return text;
}

// Names count from 1.
std::string nameOf(TextResource list, int position)
{
    const std::vector<std::string> names = GetResourceValues(list);
    return position >= 1 && position <= int(names.size()) ? names[std::size_t(position - 1)]
                                                          : number(position);
}

struct DateElement
{
    std::string_view symbol;
    std::string (*text)(DateParts const& date);
};

constexpr DateElement elements[] = {
    {"Year", [](DateParts const& date) { return number(date.year); }},
    {"ShortYear", [](DateParts const& date) { return twoDigits(date.year % 100); }},
    {"Month", [](DateParts const& date) { return number(date.month); }},
    {"MonthName", [](DateParts const& date) { return nameOf(TextResource::MonthNames, date.month); }},
    {"ShortMonthName",
     [](DateParts const& date) { return nameOf(TextResource::ShortMonthNames, date.month); }},
    {"Day", [](DateParts const& date) { return number(date.day); }},
    {"DayName", [](DateParts const& date) { return nameOf(TextResource::DayNames, date.weekday); }},
    {"ShortDayName", [](DateParts const& date) { return nameOf(TextResource::ShortDayNames, date.weekday); }},
    {"Hour", [](DateParts const& date) { return twoDigits(date.hour); }},
    {"Minute", [](DateParts const& date) { return twoDigits(date.minute); }},
    {"Second", [](DateParts const& date) { return twoDigits(date.second); }},
};

std::string elementText(ExprObject const* element, int position, DateParts const& date)
{
    if (element->isString())
        return element->text();
    const auto found = element->isSymbol()
                           ? std::ranges::find(elements, element->text(), &DateElement::symbol)
                           : std::end(elements);
    return found == std::end(elements) ? "Unknown element " + number(position) : found->text(date);
}

DateParts partsOf(std::tm const& time)
{
    return {time.tm_year + 1900, time.tm_mon + 1, time.tm_mday, time.tm_wday + 1,
            time.tm_hour,        time.tm_min,     time.tm_sec};
}

std::tm localTime(std::time_t time)
{
    std::tm parts = {};
    localtime_r(&time, &parts);
    return parts;
}

}

DateParts DatePartsOfTime(std::time_t time)
{
    return partsOf(localTime(time));
}

DateParts DatePartsOfDay(int year, int month, int day)
{
    std::tm date = {};
    date.tm_year = year - 1900;
    date.tm_mon = month - 1;
    date.tm_mday = day;
    timegm(&date);
    return partsOf(date);
}

std::string FormatDate(TextResource format, DateParts const& date)
{
    const ExprRef layout = GetResourceExpression(format);
    if (!layout)
        return number(date.month) + "/" + number(date.day) + "/" + number(date.year);
    if (!layout->isList())
        return "Unknown date format";
    std::string text;
    for (int i = 1; i <= layout->length(); ++i)
        text += elementText(layout->part(i), i - 1, date);
    return text;
}

std::string FormatToday(TextResource format)
{
    return FormatDate(format, DatePartsOfTime(std::time(nullptr)));
}

std::string FormatTime()
{
    const DateParts now = DatePartsOfTime(std::time(nullptr));
    return twoDigits(now.hour) + ":" + twoDigits(now.minute) + ":" + twoDigits(now.second);
}
