// How functions are called, for people who type them.
#pragma once

#include <string_view>

// Map[f, list]; empty for a function without one.
std::string_view CallFormOf(std::string_view name);
