#include "Foundation/VersionInformation.h"

#include "Foundation/ShellState.h"
#include "Foundation/Text/NumberText.h"

#include <cstdio>
#include <fstream>

namespace {

// Notebooks and kernels take boxes written before 6.0 for an older format.
constexpr int MajorVersion = 6;
constexpr int MinorVersion = 0;
constexpr int Revision = 0;
constexpr int Build = 1;

std::string productInfo(std::string_view key, std::string_view builtIn)
{
    return GetProductInfoValue(key).value_or(std::string(builtIn));
}

}

BuildDate GetBuildDate()
{
    BuildDate date{2000, 1, 1};
    std::sscanf(BUILD_DATE, "%d-%d-%d", &date.year, &date.month, &date.day);
    return date;
}

std::uint16_t FEGetCacheId()
{
    static const std::uint16_t id = CacheIdOfDate(GetBuildDate());
    return id;
}

const char* GetShortVersionString()
{
    static const std::string version = std::to_string(MajorVersion) + '.' + std::to_string(MinorVersion);
    return version.c_str();
}

const char* GetLongVersionString()
{
    static const std::string version =
        std::string(GetShortVersionString()) + '.' + std::to_string(Revision) + '.' + std::to_string(Build);
    return version.c_str();
}

double GetFrontEndVersionNumber()
{
    return ParseDoubleFromString(GetShortVersionString());
}

std::optional<std::string> GetProductInfoValue(std::string_view key)
{
    std::ifstream file(GetStartupDirectories().top + "/SystemFiles/ProductInformation");
    for (std::string line; std::getline(file, line);) {
        const std::size_t open = line.find('"'), close = line.rfind('"');
        if (open == close || std::string_view(line).substr(0, line.find_first_of(" \t\"")) != key)
            continue;
        return line.substr(open + 1, close - open - 1);
    }
    return {};
}

const char* GetProductIDName()
{
    static const std::string name = productInfo("ProductIDName", "Quorvelline");
    return name.c_str();
}

const char* GetProductFrontEndName()
{
    static const std::string name = [] {
        const std::string product = GetProductIDName();
        const std::string fullName = product == "Quorvelline" ? "Kelvard Quorvelline" : product;
        return productInfo("ProductFrontEndName", fullName + ' ' + GetShortVersionString());
    }();
    return name.c_str();
}

const char* GetProductVersion()
{
    static const std::string version = productInfo("ProductVersion", GetShortVersionString());
    return version.c_str();
}

double GetProductVersionNumber()
{
    return ParseDoubleFromString(GetProductVersion());
}

int GetProductReleaseNumber()
{
    return int(ParseLongFromString(productInfo("ProductReleaseNumber", "2")));
}

const char* GetLumidexProductName()
{
    return "QuorvellineLumidex";
}
