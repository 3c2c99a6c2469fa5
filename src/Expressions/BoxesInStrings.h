// Strings can hold boxes as text: "\!\(\*FractionBox["a", "b"]\)". Where formulas are read, these come to
// life.
#pragma once

#include "Expressions/ExprObject.h"

#include <algorithm>
#include <span>
#include <string_view>

// Whether a box in the string may be, or name, one of these. Behind escapes there could be anything.
inline bool StringMayHoldBox(ExprObject const& string, std::span<std::string_view const> names)
{
    constexpr std::string_view boxFollows = "\\:F7C8", backslash = "\\:005C";
    const std::string_view text = string.text();
    return text.find(boxFollows) != text.npos &&
           (text.find(backslash) != text.npos ||
            std::ranges::any_of(names, [&](std::string_view name) { return text.find(name) != text.npos; }));
}
