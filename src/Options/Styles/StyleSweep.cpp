// The life of styles: who holds them, and when those that nobody holds are freed.
#include "Containers/CachedMap.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/Styles/FontTable.h"
#include "Options/Styles/StyleBoxOptions.h"
#include "Options/Styles/StyleEditor.h"
#include "Options/Values/OptionStyles.h"
#include "Options/Values/OptionValueTable.h"

#include <algorithm>
#include <vector>

namespace {

struct StyleSlot
{
    CellStyle** place;
    SlotContent content;
};

struct Holders
{
    std::vector<StyleSlot> slots;
    std::vector<StyleHolder*> holders;
    std::size_t memoryAfterSweep = 0;
};

Holders& holders()
{
    static Everlasting<Holders> only;
    return *only;
}

}

CachedStyleSlot::CachedStyleSlot(CellStyle*& slot, SlotContent content) : slot(slot)
{
    holders().slots.push_back({&slot, content});
}

CachedStyleSlot::~CachedStyleSlot()
{
    std::erase_if(holders().slots, [this](StyleSlot const& other) { return other.place == &slot; });
}

StyleHolder::StyleHolder()
{
    holders().holders.push_back(this);
}

StyleHolder::~StyleHolder()
{
    std::erase(holders().holders, this);
}

void ResetCachedStyles()
{
    for (StyleSlot const& slot : holders().slots)
        if (slot.content == SlotContent::Rebuilt)
            *slot.place = nullptr;
    for (StyleHolder* const holder : holders().holders)
        holder->resetStyles();
}

void MarkCellStyleInUse(CellStyle const* style)
{
    if (!style || style->isInUse)
        return;
    style->isInUse = true;
    for (StyleGroup const* group : style->groups)
        group->isInUse = true;
    MarkFontInUse(style->font);
    MarkStyleBoxOptionsInUse(style->boxOptions);
}

void SweepCellStyles()
{
    Holders& known = holders();
    EmptyCachedMaps();
    for (StyleHolder* const holder : known.holders)
        holder->forgetStyles();
    ForgetOptionStyles();

    ClearStyleMarks();
    ClearFontMarks();
    ClearBoxStyleMarks();
    MarkGlobalStylesInUse();
    for (StyleSlot const& slot : known.slots)
        MarkCellStyleInUse(*slot.place);
    for (StyleHolder* const holder : known.holders)
        holder->markStylesInUse();

    SweepStyleTables();
    SweepFonts();
    SweepStyleBoxOptions();
    known.memoryAfterSweep = StyleTablesMemory();
}

void SweepGrownStyleTables()
{
    constexpr std::size_t leastMemory = 4 << 20;
    if (StyleTablesMemory() > 2 * std::max(holders().memoryAfterSweep, leastMemory))
        SweepCellStyles();
}

std::size_t StyleTablesMemory()
{
    return StyleRecordsMemory() + FontTablesMemory() + OptionValueTable::memory();
}
