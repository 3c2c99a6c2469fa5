#include "Options/Styles/BoxCellStyles.h"

#include "Foundation/Assertions.h"
#include "Foundation/Hash.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <vector>

std::array<BoxMetaclassRef, BoxTypeCount>& BoxNumberToMetaclassTable()
{
    static Everlasting<std::array<BoxMetaclassRef, BoxTypeCount>> only;
    return *only;
}

namespace {

struct BoxStyleTables
{
    InternTable<BoxCellStyle> table;
    std::vector<std::unique_ptr<BoxCellStyle>> boxStyles;
    std::array<BoxMetaclassShared const*, NMenuCommandCount> typesByOption = {};
    BoxCellStyle* base = nullptr;
};

BoxStyleTables& tables()
{
    static Everlasting<BoxStyleTables> only;
    return *only;
}

using Holders = std::array<BoxMetaclassRef, BoxTypeCount>;

BoxCellStyle* internHolders(Holders const& holders)
{
    std::uint64_t mixed = 0;
    for (BoxMetaclassRef const& holder : holders)
        mixed = MixHash(mixed, reinterpret_cast<std::uintptr_t>(holder.get()));
    const std::uint32_t hash = HashWord(mixed);
    BoxStyleTables& known = tables();
    if (BoxCellStyle* const same =
            known.table.find(hash, [&](BoxCellStyle const& other) { return other.metaclasses == holders; }))
        return same;
    known.boxStyles.push_back(std::make_unique<BoxCellStyle>());
    BoxCellStyle& own = *known.boxStyles.back();
    own.metaclasses = holders;
    for (BoxMetaclassRef const& holder : holders) {
        own.isConstant = own.isConstant && (!holder || holder->allOptionsFixed());
        own.hasValues = own.hasValues || (holder && holder->optionsPresent() != 0);
    }
    known.table.add(own, hash);
    return &own;
}

// The holders of one style with `change(type, holder)` in the place of each.
template <class Change>
BoxCellStyle* withEach(BoxCellStyle const* boxOptions, Change change)
{
    Holders holders = boxOptions->metaclasses;
    for (std::size_t type = 0; type < holders.size(); ++type)
        if (holders[type])
            holders[type] = change(type, holders[type].get());
    return internHolders(holders);
}

}

void RegisterBoxMetaclass(std::unique_ptr<BoxMetaclass> prototype)
{
    BoxMetaclassShared const* const type = prototype->shared();
    if (!FEAssert(type->typeNumber >= 0 && type->typeNumber < BoxTypeCount))
        return;
    if (type->hasOptions()) {
        SetBoxOptionIndexRange(type->firstCommand, type->lastCommand);
        for (int index = 0; index < type->optionCount(); ++index)
            tables().typesByOption[std::size_t(type->firstCommand + index)] = type;
    }
    prototype->initDefaults();
    BoxNumberToMetaclassTable()[std::size_t(type->typeNumber)] = BoxMetaclass::intern(std::move(prototype));
}

BoxMetaclassShared const* BoxTypeOfOption(NMenuCommand option)
{
    return FEAssert(int(option) >= 0 && int(option) < NMenuCommandCount)
               ? tables().typesByOption[std::size_t(option)]
               : nullptr;
}

BoxCellStyle* BaseBoxCellStyle()
{
    return tables().base;
}

void FinishBoxMetaclasses()
{
    tables().base = internHolders(BoxNumberToMetaclassTable());
    GiveStylesBoxOptions(tables().base);
}

BoxCellStyle* BoxCellStyleSetMetaclass(BoxCellStyle const* boxOptions, BoxMetaclass const* holder)
{
    Holders holders = boxOptions->metaclasses;
    holders[std::size_t(holder->shared()->typeNumber)] = BoxMetaclassRef(holder);
    return internHolders(holders);
}

BoxCellStyle* CombineBoxCellStyles(EvaluationContext* context, BoxCellStyle* base, BoxCellStyle* overlay,
                                   BoxCellStyle* reference, StyleCombination mode, bool resolve)
{
    if (!base || !overlay)
        return base ? base : overlay;
    const bool keepsBase =
        mode == StyleCombination::BaseValues || mode == StyleCombination::BothValues || !base->hasValues;
    if (!overlay->hasValues && keepsBase && (!resolve || base->isConstant))
        return base;
    return withEach(base, [&](std::size_t type, BoxMetaclass const* below) {
        BoxMetaclass const* const own = overlay->metaclasses[type].get();
        return MergeBoxMetaclasses(context, below, own ? own : below,
                                   reference ? reference->metaclasses[type].get() : nullptr, int(mode),
                                   resolve);
    });
}

BoxCellStyle* MergeBoxCellStyles(BoxCellStyle* boxOptions, BoxCellStyle const* values)
{
    if (!values->hasValues)
        return boxOptions;
    return withEach(boxOptions, [values](std::size_t type, BoxMetaclass const* holder) {
        BoxMetaclass const* const own = values->metaclasses[type].get();
        if (!own || own->optionsPresent() == 0)
            return BoxMetaclassRef(holder);
        std::unique_ptr<BoxMetaclass> merged = holder->clone();
        for (int index = 0; index < holder->shared()->optionCount(); ++index)
            if (own->optionsPresent() >> index & 1)
                merged->setIndexedOption(index, OptionValueRef(own->indexedOption(index)));
        merged->setAllPresent(holder->optionsPresent() | own->optionsPresent());
        return BoxMetaclass::intern(std::move(merged));
    });
}

BoxCellStyle* BoxCellStyleWithBits(BoxCellStyle* boxOptions, BoxCellStyle const* templateOptions)
{
    if (!boxOptions->hasValues)
        return boxOptions;
    return withEach(boxOptions, [templateOptions](std::size_t type, BoxMetaclass const* holder) {
        BoxMetaclass const* const kept = templateOptions ? templateOptions->metaclasses[type].get() : nullptr;
        return holder->withPresent(holder->optionsPresent() & (kept ? kept->optionsPresent() : 0));
    });
}

void ClearBoxStyleMarks()
{
    for (auto const& boxStyle : tables().boxStyles)
        boxStyle->isInUse = false;
}

void MarkBoxCellStyleInUse(BoxCellStyle const* boxOptions)
{
    if (boxOptions)
        boxOptions->isInUse = true;
}

void SweepBoxCellStyles()
{
    BoxStyleTables& known = tables();
    MarkBoxCellStyleInUse(known.base);
    std::erase_if(known.boxStyles, [&known](std::unique_ptr<BoxCellStyle> const& boxStyle) {
        if (boxStyle->isInUse)
            return false;
        known.table.remove(*boxStyle);
        return true;
    });
}
