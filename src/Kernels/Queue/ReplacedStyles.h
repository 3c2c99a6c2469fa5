// What the user has set at old output, for the output that takes its place.
#pragma once

#include "Graphics/SettingsByHand.h"
#include "Options/CellStyle.h"

#include <string>
#include <unordered_map>
#include <vector>

class ReplacedStyles final : private StyleHolder
{
public:
    struct OfOutput
    {
        CellStyle* own = nullptr;      // of the first
        std::vector<std::string> tags; // by which texts refer to the results; for the first that comes
        SettingsByHand graphics;
    };

    OfOutput& operator[](char const* styleName) { return outputs[styleName]; }
    // Null when none of that style was replaced.
    OfOutput* find(char const* styleName)
    {
        auto const found = outputs.find(styleName);
        return found == outputs.end() ? nullptr : &found->second;
    }
    void forget(char const* styleName) { outputs.erase(styleName); }
    bool isEmpty() const { return outputs.empty(); }
    // Of the styles that are not here yet.
    void addFrom(ReplacedStyles& earlier) { outputs.merge(earlier.outputs); }

private:
    void markStylesInUse() override
    {
        for (auto const& [name, output] : outputs)
            MarkCellStyleInUse(output.own);
    }

    std::unordered_map<char const*, OfOutput> outputs; // by interned names of their styles
};
