// What the program asks about the machine it runs on and about its user.
#pragma once

#include <string>
#include <string_view>

// The words that qualify variants of resource files, and that path tokens stand for. They name no real
// system: files that people keep contain them.
inline constexpr std::string_view SystemFamilyWord = "Macintosh";
inline constexpr std::string_view SystemNameWord = "MacOSX";

// All of these are worked out once.
std::string const& GetSystemID();     // "Linux x86_64 (64-bit)"
std::string const& GetMachineName();  // "Unknown" when it has none
std::string const& GetUserFullName(); // "Unknown" when nobody entered it
