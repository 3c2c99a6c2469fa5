// The life of styles: who holds them, and when those that nobody holds are freed.
#include "Containers/NCachedMap.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"
#include "Options/Styles/BoxCellStyles.h"
#include "Options/Styles/FontTable.h"
#include "Options/Styles/StyleEditor.h"
#include "Options/Values/OptionStyles.h"
#include "Options/Values/OptionValueTable.h"

#include <algorithm>
#include <vector>

namespace {

struct StyleSlot
{
    sCellStyle** place;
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

RegisterCachedStyleSlot::RegisterCachedStyleSlot(sCellStyle*& slot, SlotContent content) : slot(slot)
{
    holders().slots.push_back({&slot, content});
}

RegisterCachedStyleSlot::~RegisterCachedStyleSlot()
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

void MarkCellStyleInUse(sCellStyle const* style)
{
    if (!style || style->isInUse)
        return;
    style->isInUse = true;
    for (StyleGroup const* group : style->groups)
        group->isInUse = true;
    MarkNoteFontInUse(style->font);
    MarkBoxCellStyleInUse(style->boxOptions);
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
    SweepNoteFonts();
    SweepBoxCellStyles();
    known.memoryAfterSweep = StyleTablesMemory();
}

void RefreshCachedStyleValues()
{
    constexpr std::size_t leastMemory = 4 << 20;
    if (StyleTablesMemory() > 2 * std::max(holders().memoryAfterSweep, leastMemory))
        SweepCellStyles();
}

std::size_t StyleTablesMemory()
{
    return StyleRecordsMemory() + FontTablesMemory() + OptionValueTable::memory();
}
