// Styles that a kernel lays over boxes while it is debugged, by the boxes' numbers.
#pragma once

#include "Options/CellStyle.h"

#include <map>
#include <utility>

class ColoredObjects : private StyleHolder
{
public:
    using Styles = std::map<int, CellStyle*>;

    CellStyle* find(int object) const
    {
        auto const found = styles.find(object);
        return found == styles.end() ? nullptr : found->second;
    }
    // Gives those that were there.
    Styles replace(Styles others) { return std::exchange(styles, std::move(others)); }

private:
    void markStylesInUse() override
    {
        for (auto const& [object, style] : styles)
            MarkCellStyleInUse(style);
    }

    Styles styles;
};
