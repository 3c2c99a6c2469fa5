// What the user has set at old output, for the output that takes its place.
#pragma once

#include "Graphics/SettingsByHand.h"
#include "Options/CellStyle.h"

#include <string>
#include <unordered_map>

class ReplacedStyles final : private StyleHolder
{
public:
    // The first of each named style counts.
    void remember(char const* styleName, sCellStyle* own) { styles.try_emplace(styleName, own); }
    void set(char const* styleName, sCellStyle* own) { styles.insert_or_assign(styleName, own); }
    // Null when none of that style was replaced.
    sCellStyle* find(char const* styleName) const
    {
        auto const found = styles.find(styleName);
        return found == styles.end() ? nullptr : found->second;
    }

    SettingsByHand graphics;

private:
    void markStylesInUse() override
    {
        for (auto const& [name, style] : styles)
            MarkCellStyleInUse(style);
    }

    std::unordered_map<char const*, sCellStyle*> styles; // by interned names
};
