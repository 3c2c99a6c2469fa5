// What the user has set at old output, for the output that takes its place.
#pragma once

#include "Graphics/SettingsByHand.h"
#include "Options/CellStyle.h"

#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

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

    // By which texts refer to the result.
    void rememberTags(char const* styleName, std::vector<std::string> const& found)
    {
        tags[styleName].insert(tags[styleName].end(), found.begin(), found.end());
    }
    // For the first that takes a place of that style.
    std::vector<std::string> takeTags(char const* styleName) { return std::exchange(tags[styleName], {}); }

    SettingsByHand graphics;

private:
    void markStylesInUse() override
    {
        for (auto const& [name, style] : styles)
            MarkCellStyleInUse(style);
    }

    // By interned names.
    std::unordered_map<char const*, sCellStyle*> styles;
    std::unordered_map<char const*, std::vector<std::string>> tags;
};
