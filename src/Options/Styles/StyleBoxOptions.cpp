#include "Options/Styles/StyleBoxOptions.h"

#include "Foundation/Assertions.h"
#include "Foundation/Hash.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <vector>

std::array<BoxOptionsRef, BoxTypeCount>& DefaultBoxOptionsTable()
{
    static Everlasting<std::array<BoxOptionsRef, BoxTypeCount>> only;
    return *only;
}

namespace {

struct BoxStyleTables
{
    InternTable<StyleBoxOptions> table;
    std::vector<std::unique_ptr<StyleBoxOptions>> boxStyles;
    std::array<BoxTypeOptions const*, CommandOrOptionCount> typesByOption = {};
    StyleBoxOptions* base = nullptr;
};

BoxStyleTables& tables()
{
    static Everlasting<BoxStyleTables> only;
    return *only;
}

using Holders = std::array<BoxOptionsRef, BoxTypeCount>;

StyleBoxOptions* internHolders(Holders const& holders)
{
    std::uint64_t mixed = 0;
    for (BoxOptionsRef const& holder : holders)
        mixed = MixHash(mixed, reinterpret_cast<std::uintptr_t>(holder.get()));
    const std::uint32_t hash = HashWord(mixed);
    BoxStyleTables& known = tables();
    if (StyleBoxOptions* const same = known.table.find(
            hash, [&](StyleBoxOptions const& other) { return other.optionsByType == holders; }))
        return same;
    known.boxStyles.push_back(std::make_unique<StyleBoxOptions>());
    StyleBoxOptions& own = *known.boxStyles.back();
    own.optionsByType = holders;
    for (BoxOptionsRef const& holder : holders) {
        own.isConstant = own.isConstant && (!holder || holder->allOptionsFixed());
        own.hasValues = own.hasValues || (holder && holder->optionsPresent() != 0);
    }
    known.table.add(own, hash);
    return &own;
}

// The holders of one style with `change(type, holder)` in the place of each.
template <class Change>
StyleBoxOptions* withEach(StyleBoxOptions const* boxOptions, Change change)
{
    Holders holders = boxOptions->optionsByType;
    for (std::size_t type = 0; type < holders.size(); ++type)
        if (holders[type])
            holders[type] = change(type, holders[type].get());
    return internHolders(holders);
}

}

void RegisterBoxOptions(std::unique_ptr<BoxOptions> prototype)
{
    BoxTypeOptions const* const type = prototype->shared();
    if (!CheckThat(type->typeNumber >= 0 && type->typeNumber < BoxTypeCount))
        return;
    if (type->hasOptions()) {
        SetBoxOptionIndexRange(type->firstCommand, type->lastCommand);
        for (int index = 0; index < type->optionCount(); ++index)
            tables().typesByOption[std::size_t(type->firstCommand + index)] = type;
    }
    prototype->initDefaults();
    DefaultBoxOptionsTable()[std::size_t(type->typeNumber)] = BoxOptions::intern(std::move(prototype));
}

BoxTypeOptions const* BoxTypeOfOption(CommandOrOption option)
{
    return CheckThat(int(option) >= 0 && int(option) < CommandOrOptionCount)
               ? tables().typesByOption[std::size_t(option)]
               : nullptr;
}

StyleBoxOptions* BaseStyleBoxOptions()
{
    return tables().base;
}

void FinishBoxOptions()
{
    tables().base = internHolders(DefaultBoxOptionsTable());
    GiveStylesBoxOptions(tables().base);
}

StyleBoxOptions* StyleBoxOptionsWith(StyleBoxOptions const* boxOptions, BoxOptions const* holder)
{
    Holders holders = boxOptions->optionsByType;
    holders[std::size_t(holder->shared()->typeNumber)] = BoxOptionsRef(holder);
    return internHolders(holders);
}

StyleBoxOptions* CombineStyleBoxOptions(EvaluationContext* context, StyleBoxOptions* base,
                                        StyleBoxOptions* overlay, StyleBoxOptions* reference,
                                        StyleCombination mode, bool resolve)
{
    if (!base || !overlay)
        return base ? base : overlay;
    const bool keepsBase =
        mode == StyleCombination::BaseValues || mode == StyleCombination::BothValues || !base->hasValues;
    if (!overlay->hasValues && keepsBase && (!resolve || base->isConstant))
        return base;
    return withEach(base, [&](std::size_t type, BoxOptions const* below) {
        BoxOptions const* const own = overlay->optionsByType[type].get();
        return MergeBoxOptions(context, below, own ? own : below,
                               reference ? reference->optionsByType[type].get() : nullptr, int(mode),
                               resolve);
    });
}

StyleBoxOptions* MergeStyleBoxOptions(StyleBoxOptions* boxOptions, StyleBoxOptions const* values)
{
    if (!values->hasValues)
        return boxOptions;
    return withEach(boxOptions, [values](std::size_t type, BoxOptions const* holder) {
        BoxOptions const* const own = values->optionsByType[type].get();
        if (!own || own->optionsPresent() == 0)
            return BoxOptionsRef(holder);
        std::unique_ptr<BoxOptions> merged = holder->clone();
        for (int index = 0; index < holder->shared()->optionCount(); ++index)
            if (own->optionsPresent() >> index & 1)
                merged->setIndexedOption(index, OptionValueRef(own->indexedOption(index)));
        merged->setAllPresent(holder->optionsPresent() | own->optionsPresent());
        return BoxOptions::intern(std::move(merged));
    });
}

StyleBoxOptions* StyleBoxOptionsWithBits(StyleBoxOptions* boxOptions, StyleBoxOptions const* templateOptions)
{
    if (!boxOptions->hasValues)
        return boxOptions;
    return withEach(boxOptions, [templateOptions](std::size_t type, BoxOptions const* holder) {
        BoxOptions const* const kept = templateOptions ? templateOptions->optionsByType[type].get() : nullptr;
        return holder->withPresent(holder->optionsPresent() & (kept ? kept->optionsPresent() : 0));
    });
}

void ClearBoxStyleMarks()
{
    for (auto const& boxStyle : tables().boxStyles)
        boxStyle->isInUse = false;
}

void MarkStyleBoxOptionsInUse(StyleBoxOptions const* boxOptions)
{
    if (boxOptions)
        boxOptions->isInUse = true;
}

void SweepStyleBoxOptions()
{
    BoxStyleTables& known = tables();
    MarkStyleBoxOptionsInUse(known.base);
    std::erase_if(known.boxStyles, [&known](std::unique_ptr<StyleBoxOptions> const& boxStyle) {
        if (boxStyle->isInUse)
            return false;
        known.table.remove(*boxStyle);
        return true;
    });
}
