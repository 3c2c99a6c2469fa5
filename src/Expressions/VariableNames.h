// Variables of modules have other names than people gave them: x$$ in boxes, FE`x$$12 in a kernel.
#pragma once

#include <string_view>

// The name as it was written, x for both.
constexpr std::string_view WrittenVariableName(std::string_view name)
{
    constexpr std::string_view context = "FE`", mark = "$$";
    const std::size_t end = name.rfind(mark);
    const bool isOfModule =
        end != name.npos && end > 0 && name.find_first_not_of("0123456789", end + mark.size()) == name.npos;
    if (!isOfModule)
        return name;
    name = name.substr(0, end);
    return name.starts_with(context) && name.size() > context.size() ? name.substr(context.size()) : name;
}
