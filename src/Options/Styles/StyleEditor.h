// Makes one style of another. Only what is changed is copied; what comes out is interned.
#pragma once

#include "Options/CellStyle.h"

#include <bit>
#include <memory>

struct StyleGroupRelease
{
    void operator()(StyleGroup* group) const;
};
using StyleGroupHandle = std::unique_ptr<StyleGroup, StyleGroupRelease>;

class StyleEditor
{
public:
    explicit StyleEditor(CellStyle* style);

    // The option's value, whether this level sets it, and whether it needs no evaluation.
    void setValue(StyleOption option, OptionValue const* value, bool isSet, bool isConstant);
    void setFlag(StyleOption option, bool isSet);
    // The set bits of a whole level.
    void setLevelBits(int level, std::span<std::uint64_t const> bits);
    void setFont(Font* font) { record.font = font; }
    void setBoxOptions(StyleBoxOptions* boxOptions) { record.boxOptions = boxOptions; }

    StyleGroup const* group(int level) const { return record.groups[std::size_t(level)]; }

    CellStyle* finish();

private:
    StyleGroup& writable(int level);

    CellStyle record;
    std::array<StyleGroupHandle, StyleLevelCount> changed;
};

StyleOption StyleOptionAt(int level, int slot);

// Calls visit(option) for each option of the level whose bit is set.
template <class Visit>
void ForStyleOptions(int level, std::span<std::uint64_t const> bits, Visit visit)
{
    for (std::size_t word = 0; word < bits.size(); ++word)
        for (std::uint64_t rest = bits[word]; rest != 0; rest &= rest - 1)
            visit(StyleOptionAt(level, int(word) * 64 + std::countr_zero(rest)));
}

// The first style, with every option at its default. Everything else is made of it.
CellStyle* MakeBaseStyle(Font* font, StyleBoxOptions* boxOptions);

void MarkGlobalStylesInUse();
// For the sweep: frees the styles and groups that are not marked.
void ClearStyleMarks();
void SweepStyleTables();
std::size_t StyleRecordsMemory();
