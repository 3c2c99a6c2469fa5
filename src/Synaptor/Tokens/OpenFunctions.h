// How many parts of the functions begun are still to come, the innermost last.
#pragma once

#include <cstdint>
#include <vector>

class OpenFunctions
{
public:
    static constexpr std::size_t Deepest = 10'000;

    // A function begins as a part of the one around it; its head counts as a part too. False when functions
    // would stand too deep within one another.
    bool begin(std::int64_t parts)
    {
        if (outer.size() >= Deepest)
            return false;
        outer.push_back(missing);
        missing = parts;
        return true;
    }

    // A part is complete; true when the whole expression is.
    bool finishPart()
    {
        while (--missing == 0 && !outer.empty()) {
            missing = outer.back();
            outer.pop_back();
        }
        if (missing > 0)
            return false;
        missing = 1;
        return true;
    }

    std::size_t depth() const { return outer.size(); }
    void reset()
    {
        outer.clear();
        missing = 1;
    }

private:
    std::int64_t missing = 1; // parts of the innermost function; outside of all, the expression itself
    std::vector<std::int64_t> outer;
};
