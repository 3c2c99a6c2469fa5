// The styles that an option value names, kept with the value.
#pragma once

#include "Options/OptionValue.h"

#include <algorithm>
#include <array>

class KeptOptionStyles
{
public:
    // Counts the sweeps: what was kept before the last one may be gone.
    static inline unsigned epoch = 0;

    static KeptOptionStyles& of(FullFormPlusCache const* value)
    {
        if (!value->styles)
            value->styles = std::make_unique<KeptOptionStyles>();
        return *value->styles;
    }

    // The style of that axis or side, -1 for the whole value. Null is kept too.
    template <class Make>
    sCellStyle* get(int index, std::uint64_t definitions, Make make)
    {
        Kept& kept = styles[std::size_t(std::clamp(index + 1, 0, int(styles.size()) - 1))];
        if (!kept.isMade || kept.definitions != definitions || kept.epoch != epoch)
            kept = {make(), definitions, epoch, true};
        return kept.style;
    }

private:
    struct Kept
    {
        sCellStyle* style = nullptr;
        std::uint64_t definitions = 0;
        unsigned epoch = 0;
        bool isMade = false;
    };
    std::array<Kept, 5> styles;
};
