#include "Options/Styles/StyleEditor.h"

#include "Foundation/Assertions.h"
#include "Foundation/Hash.h"
#include "Options/BoxOptions.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionValueTable.h"

#include <cstring>
#include <vector>

namespace {

struct StyleTables
{
    InternTable<StyleGroup> groupTable;
    std::vector<StyleGroupHandle> groups;
    std::size_t groupBytes = 0;
    InternTable<CellStyle> styleTable;
    std::vector<std::unique_ptr<CellStyle>> styles;
};

StyleTables& tables()
{
    static Everlasting<StyleTables> only;
    return *only;
}

const auto OptionsBySlot = [] {
    std::array<std::array<StyleOption, StyleGroup::largestCount>, StyleLevelCount> options = {};
    for (StyleOptionPlace const& place : AllStyleOptions())
        if (place.option != StyleOption::None)
            options[StyleOptionLevel(place.option)][place.slot] = place.option;
    return options;
}();

std::size_t sizeOfGroup(int level)
{
    auto const [count, valueBytes] = StyleGroupLayouts[level];
    return sizeof(StyleGroup) + std::size_t(valueBytes) + std::size_t(count) * sizeof(void*);
}

std::span<OptionValue const*> recordsOf(StyleGroup& group)
{
    const auto values = StyleGroupValues(&group);
    return {const_cast<OptionValue const**>(values.data()), values.size()};
}

StyleGroupHandle makeGroup(int level)
{
    void* const block = AllocateBlock(sizeOfGroup(level));
    std::memset(block, 0, sizeOfGroup(level));
    StyleGroupHandle group(std::construct_at(static_cast<StyleGroup*>(block)));
    group->level = std::uint8_t(level);
    return group;
}

StyleGroupHandle copyGroup(StyleGroup const& source)
{
    void* const block = AllocateBlock(sizeOfGroup(source.level));
    std::memcpy(block, static_cast<void const*>(&source), sizeOfGroup(source.level));
    StyleGroupHandle group(static_cast<StyleGroup*>(block));
    group->older = nullptr;
    for (OptionValue const* value : recordsOf(*group))
        RetainOptionValue(value);
    return group;
}

void storeValue(StyleGroup& group, StyleOptionPlace const& place, OptionValue const* value)
{
    OptionValue const*& record = recordsOf(group)[place.slot];
    RetainOptionValue(value);
    ReleaseOptionValue(std::exchange(record, value));
    std::memcpy(reinterpret_cast<std::byte*>(&group + 1) + StyleValueOffset(place.option), value->data(),
                std::size_t(SizeOfOptionClass(place.valueClass)));
}

void setBit(std::array<std::uint64_t, StyleGroup::largestCount / 64>& bits, int slot, bool isOn)
{
    const std::uint64_t bit = std::uint64_t(1) << slot % 64;
    std::uint64_t& word = bits[std::size_t(slot) / 64];
    word = isOn ? word | bit : word & ~bit;
}

bool areSame(StyleGroup const& a, StyleGroup const& b)
{
    const auto valuesOfA = StyleGroupValues(&a), valuesOfB = StyleGroupValues(&b);
    return a.level == b.level && a.setBits == b.setBits && a.constantBits == b.constantBits &&
           std::memcmp(valuesOfA.data(), valuesOfB.data(), valuesOfA.size_bytes()) == 0;
}

StyleGroup* internGroup(StyleGroupHandle group)
{
    const auto values = StyleGroupValues(group.get());
    const std::uint32_t hash = HashBytes(values.data(), values.size_bytes()) ^
                               HashBytes(&group->setBits, sizeof group->setBits) * 31 ^
                               HashBytes(&group->constantBits, sizeof group->constantBits) * 127;
    StyleTables& known = tables();
    if (StyleGroup* const same =
            known.groupTable.find(hash, [&](StyleGroup const& other) { return areSame(*group, other); }))
        return same;
    group->isInUse = false;
    known.groups.push_back(std::move(group));
    StyleGroup* const own = known.groups.back().get();
    known.groupTable.add(*own, hash);
    known.groupBytes += sizeOfGroup(own->level) + sizeof(void*);
    return own;
}

CellStyle* internStyle(CellStyle const& record)
{
    std::uint64_t mixed = reinterpret_cast<std::uintptr_t>(record.boxOptions);
    mixed = MixHash(mixed, reinterpret_cast<std::uintptr_t>(record.font));
    for (StyleGroup const* group : record.groups)
        mixed = MixHash(mixed, reinterpret_cast<std::uintptr_t>(group));
    const std::uint32_t hash = HashWord(mixed);
    StyleTables& known = tables();
    if (CellStyle* const same = known.styleTable.find(hash, [&](CellStyle const& other) {
            return other.groups == record.groups && other.font == record.font &&
                   other.boxOptions == record.boxOptions;
        }))
        return same;
    known.styles.push_back(std::make_unique<CellStyle>(record));
    CellStyle* const own = known.styles.back().get();
    own->isInUse = false;
    known.styleTable.add(*own, hash);
    return own;
}

}

void StyleGroupRelease::operator()(StyleGroup* group) const
{
    for (OptionValue const* value : recordsOf(*group))
        ReleaseOptionValue(value);
    ReleaseBlock(group, sizeOfGroup(group->level));
}

StyleOption StyleOptionAt(int level, int slot)
{
    return OptionsBySlot[std::size_t(level)][std::size_t(slot)];
}

StyleEditor::StyleEditor(CellStyle* style) : record(*style)
{}

StyleGroup& StyleEditor::writable(int level)
{
    const auto index = std::size_t(level);
    StyleGroup*& group = record.groups[index];
    if (!changed[index]) {
        changed[index] = copyGroup(*group);
        group = changed[index].get();
    }
    return *group;
}

void StyleEditor::setValue(StyleOption option, OptionValue const* value, bool isSet, bool isConstant)
{
    StyleOptionPlace const& place = PlaceOfStyleOption(option);
    if (!value || !CheckThat(value->type() == CommandValueType(place.command)))
        return;
    StyleGroup& group = writable(int(StyleOptionLevel(option)));
    storeValue(group, place, value);
    setBit(group.setBits, place.slot, isSet);
    setBit(group.constantBits, place.slot, isConstant);
}

void StyleEditor::setFlag(StyleOption option, bool isSet)
{
    if (CellStyleSetsOption(&record, option) != isSet)
        setBit(writable(int(StyleOptionLevel(option))).setBits, PlaceOfStyleOption(option).slot, isSet);
}

void StyleEditor::setLevelBits(int level, std::span<std::uint64_t const> bits)
{
    if (!std::ranges::equal(group(level)->setBits, bits))
        std::ranges::copy(bits, writable(level).setBits.begin());
}

CellStyle* StyleEditor::finish()
{
    for (std::size_t level = 0; level < changed.size(); ++level)
        if (changed[level])
            record.groups[level] = internGroup(std::move(changed[level]));
    return internStyle(record);
}

CellStyle* MakeBaseStyle(Font* font, StyleBoxOptions* boxOptions)
{
    CellStyle record;
    record.font = font;
    record.boxOptions = boxOptions;
    std::array<StyleGroupHandle, StyleLevelCount> groups;
    for (int level = 0; level < StyleLevelCount; ++level)
        groups[std::size_t(level)] = makeGroup(level);
    for (StyleOptionPlace const& place : AllStyleOptions()) {
        if (place.option == StyleOption::None)
            continue;
        StyleGroup& group = *groups[StyleOptionLevel(place.option)];
        OptionValue const* const value = DefaultOptionValue(place.command);
        storeValue(group, place, value);
        setBit(group.constantBits, place.slot, value->isConstant());
    }
    for (std::size_t level = 0; level < groups.size(); ++level)
        record.groups[level] = internGroup(std::move(groups[level]));
    return internStyle(record);
}

void ClearStyleMarks()
{
    for (auto const& style : tables().styles)
        style->isInUse = false;
    for (auto const& group : tables().groups)
        group->isInUse = false;
}

void SweepStyleTables()
{
    StyleTables& known = tables();
    std::erase_if(known.styles, [&known](std::unique_ptr<CellStyle> const& style) {
        if (style->isInUse)
            return false;
        known.styleTable.remove(*style);
        return true;
    });
    std::erase_if(known.groups, [&known](StyleGroupHandle const& group) {
        if (group->isInUse)
            return false;
        known.groupTable.remove(*group);
        known.groupBytes -= sizeOfGroup(group->level) + sizeof(void*);
        return true;
    });
}

std::size_t StyleRecordsMemory()
{
    return tables().styles.size() * (sizeof(CellStyle) + sizeof(void*)) + tables().groupBytes;
}
