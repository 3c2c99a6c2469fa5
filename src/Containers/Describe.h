// One short line for an element or a container, for debuggers and failed tests.
#pragma once

#include "Containers/NCollection.h"

#include <cstdio>
#include <string>

inline std::string DescribePlace(char const* what, void const* place)
{
    char text[64];
    std::snprintf(text, sizeof text, "%s0x%llx", what,
                  static_cast<unsigned long long>(std::uintptr_t(place)));
    return text;
}

// The policy's own words when it has any; else numbers and texts as they are, and of all others the place.
template <class CB, class T>
std::string DescribeElement(T const& element)
{
    if constexpr (requires { CB::describe(element); })
        return CB::describe(element);
    else if constexpr (std::is_arithmetic_v<T>)
        return std::to_string(element);
    else if constexpr (std::convertible_to<T const&, std::string>)
        return element;
    else if constexpr (std::is_pointer_v<T> && CB::owns)
        return element ? DescribePlace("", element) : "";
    else
        return DescribePlace("element @ ", &element);
}

// "{a, b, c}"; of a map the keys.
template <class Self, class T, class CB>
std::string Describe(NCollection<Self, T, CB> const& collection)
{
    std::string text = "{";
    ForEachElement(static_cast<Self const&>(collection), true, [&text](T const& element) {
        text += (text.size() > 1 ? ", " : "") + DescribeElement<CB>(element);
    });
    return text + "}";
}
