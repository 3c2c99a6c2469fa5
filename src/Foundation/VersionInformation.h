// Which build this is, and what the installation calls itself.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct BuildDate
{
    int year, month, day;
};
BuildDate GetBuildDate();

// Stamps every cache file: another build makes its caches anew.
std::uint16_t GetCacheID();
// The stamp of a program that does not know its build. Days since the end of 1999 as if every month had 31.
constexpr std::uint16_t CacheIdOfDate(BuildDate date)
{
    return std::uint16_t(date.year * 372 + date.month * 31 + date.day - 744001);
}

const char* GetShortVersionString(); // "6.0"
const char* GetLongVersionString();  // with revision and build
double GetFrontEndVersionNumber();

// The value of a line KEY "value" in the installation's file ProductInformation.
std::optional<std::string> GetProductInfoValue(std::string_view key);
// These ask that file first, and then say what is built in.
const char* GetProductIDName();
const char* GetProductFrontEndName();
const char* GetProductVersion();
