// Names of what game controllers and their parts are for, by the numbers that their makers agreed upon.
#pragma once

#include <string>

struct HIDUsage
{
    int page = 0, usage = 0;
    friend bool operator==(HIDUsage const&, HIDUsage const&) = default;
};

// Usage 0 is the page itself.
std::string HIDUsageName(int page, int usage);
