// One short line for a container of numbers or texts: "{a, b, c}", and of a map the keys.
#pragma once

#include "Containers/Collection.h"

#include <string>

template <class Self, class T, class Policy>
std::string Describe(Collection<Self, T, Policy> const& collection)
{
    std::string text = "{";
    ForEachElement(static_cast<Self const&>(collection), true, [&text](T const& element) {
        if (text.size() > 1)
            text += ", ";
        if constexpr (std::is_arithmetic_v<T>)
            text += std::to_string(element);
        else
            text += element;
    });
    return text + "}";
}
