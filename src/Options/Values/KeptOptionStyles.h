// The styles that an option value names, kept with the value.
#pragma once

#include "Options/OptionValue.h"

#include <algorithm>
#include <vector>

class KeptOptionStyles
{
public:
    // Counts the sweeps: what was kept before the last one may be gone.
    static inline unsigned epoch = 0;

    static KeptOptionStyles& of(OptionValue const* value)
    {
        if (!value->styles)
            value->styles = std::make_unique<KeptOptionStyles>();
        return *value->styles;
    }

    // The style of that axis or side, -1 for the whole value. Null is kept too.
    template <class Make>
    CellStyle* get(int index, std::uint64_t definitions, Make make)
    {
        const auto place = std::size_t(std::max(index, -1) + 1);
        if (place < styles.size() && styles[place].isMade && styles[place].definitions == definitions &&
            styles[place].epoch == epoch)
            return styles[place].style;
        CellStyle* const style = make();
        if (place >= styles.size())
            styles.resize(place + 1);
        styles[place] = {style, definitions, epoch, true};
        return style;
    }

private:
    struct Kept
    {
        CellStyle* style = nullptr;
        std::uint64_t definitions = 0;
        unsigned epoch = 0;
        bool isMade = false;
    };
    std::vector<Kept> styles;
};
