#include "Options/CellStyle.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Options/BoxForms.h"
#include "Options/BoxOptions.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/OptionRules.h"
#include "Options/Styles/StyleEditor.h"

#include <algorithm>
#include <cstring>

namespace {

bool hasSetBits(StyleGroup const* group)
{
    return std::ranges::any_of(group->setBits, [](std::uint64_t word) { return word != 0; });
}

BoxOptions const* boxOptionsFor(CellStyle const* style, CommandOrOption option)
{
    BoxTypeOptions const* const type = BoxTypeOfOption(option);
    if (!type || !style->boxOptions)
        return nullptr;
    return style->boxOptions->optionsByType[std::size_t(type->typeNumber)].get();
}

bool setsOptionOfGroup(CellStyle const* style, CommandOrOption group)
{
    for (int command = int(group) + 1; command <= int(lastPublicStyleOption); ++command)
        if (CommandGroup(CommandOrOption(command)) == group &&
            CellStyleSetsOption(style, CommandOrOption(command)))
            return true;
    return false;
}

}

std::span<StyleOptionPlace const> AllStyleOptions()
{
    return {StyleOptionTable, StyleOptionCount};
}

bool CellStyleSetsOption(CellStyle const* style, CommandOrOption option)
{
    if (CommandValueClass(option) == OptionClass::Group)
        return setsOptionOfGroup(style, option);
    switch (CommandOwner(option)) {
    case OptionOwner::Style:
        return CellStyleSetsOption(style, CommandStyleOption(option));
    case OptionOwner::Font:
        return FontHasOption(style->font, option);
    case OptionOwner::Box: {
        BoxOptions const* const holder = boxOptionsFor(style, option);
        return holder && holder->hasOption(option);
    }
    default:
        return false;
    }
}

OptionValue const* CellStyleOptionValue(CellStyle const* style, CommandOrOption option)
{
    if (CommandValueClass(option) == OptionClass::Group)
        return nullptr;
    switch (CommandOwner(option)) {
    case OptionOwner::Style:
        return CellStyleOptionValue(style, CommandStyleOption(option));
    case OptionOwner::Font:
        return GetFontOption(style->font, option);
    case OptionOwner::Box: {
        BoxOptions const* const holder = boxOptionsFor(style, option);
        return holder ? holder->option(option) : nullptr;
    }
    default:
        return nullptr;
    }
}

bool CellStyleSetsAny(CellStyle const* style)
{
    return std::ranges::any_of(style->groups, hasSetBits) || FontHasOptions(style->font) ||
           (style->boxOptions && style->boxOptions->hasValues);
}

bool CellStyleSetsOptionNotIn(CellStyle const* style, CellStyle const* other)
{
    for (std::size_t level = 0; level < style->groups.size(); ++level)
        for (std::size_t word = 0; word < style->groups[level]->setBits.size(); ++word)
            if (style->groups[level]->setBits[word] & ~other->groups[level]->setBits[word])
                return true;
    if (style->font->description.setBits & ~other->font->description.setBits)
        return true;
    if (!style->boxOptions || style->boxOptions == other->boxOptions)
        return false;
    for (std::size_t type = 0; type < BoxTypeCount; ++type) {
        BoxOptions const* const own = style->boxOptions->optionsByType[type].get();
        BoxOptions const* const theirs =
            other->boxOptions ? other->boxOptions->optionsByType[type].get() : nullptr;
        if (own && own->optionsPresent() & ~(theirs ? theirs->optionsPresent() : 0))
            return true;
    }
    return false;
}

CellStyle* HotCellStyle(CellStyle* style)
{
    const bool isHot = GetCellStyleBool(style, StyleOption::IActive) ||
                       setsOptionOfGroup(style, CommandOrOption::CounterBoxOptions) ||
                       setsOptionOfGroup(style, CommandOrOption::ValueBoxOptions) ||
                       setsOptionOfGroup(style, CommandOrOption::OptionValueBoxOptions);
    return isHot ? style : nullptr;
}

CellStyle* MarkCellStyleOption(CellStyle* style, CommandOrOption option, bool isOn)
{
    switch (CommandOwner(option)) {
    case OptionOwner::Style:
        return MarkCellStyleOption(style, CommandStyleOption(option), isOn);
    case OptionOwner::Font:
        return CellStyleWithFont(style, MarkFontOption(style->font, option, isOn));
    case OptionOwner::Box: {
        BoxOptions const* const holder = boxOptionsFor(style, option);
        if (!holder)
            return style;
        const BoxOptionsRef marked = holder->markOptions(std::span(&option, 1), isOn);
        return CellStyleWithBoxOptions(style, StyleBoxOptionsWith(style->boxOptions, marked.get()));
    }
    default:
        return style;
    }
}

ExprRef CellStyleSubValue(CellStyle const* style, CommandOrOption option, char const* key, char const* subKey)
{
    OptionValue const* const value = CellStyleOptionValue(style, option);
    ExprObject const* found = value ? value->value() : nullptr;
    for (char const* name : {key, subKey})
        if (const int place = name ? PlaceOfRule(found, name) : 0; name)
            found = place ? found->part(place, 2) : nullptr;
    return found ? ExprRef(found) : ExprRef(Symbol::Failed);
}

namespace {

struct FormatName
{
    char const* name;
    FormatKind kind;
};
constexpr FormatName FormatNames[] = {
    {"PostScript", FormatKind::PostScript}, {"PICT", FormatKind::PICT}, {"PDF", FormatKind::PDF},
    {"Metafile", FormatKind::Metafile},     {"OLE", FormatKind::OLE},   {"Bitmap", FormatKind::Bitmap},
    {"QuickTime", FormatKind::QuickTime},   {"Java", FormatKind::Java}, {"InputForm", FormatKind::BoxForm}};

// The entry of CommonDefaultFormatTypes that a placeholder stands for.
struct FormatPlaceholder
{
    char const* name;
    StyleOption entry;
};
constexpr FormatPlaceholder FormatPlaceholders[] = {
    {"DefaultTextFormatType", StyleOption::CommonDefaultFormatTypesText},
    {"DefaultInputFormatType", StyleOption::CommonDefaultFormatTypesInput},
    {"DefaultOutputFormatType", StyleOption::CommonDefaultFormatTypesOutput},
    {"DefaultTextInlineFormatType", StyleOption::CommonDefaultFormatTypesTextInline},
    {"DefaultInputInlineFormatType", StyleOption::CommonDefaultFormatTypesInputInline},
    {"DefaultOutputInlineFormatType", StyleOption::CommonDefaultFormatTypesOutputInline}};

}

DefaultFormat GetStyleDefaultFormatType(CellStyle const* style, bool isInline)
{
    char const* name = GetCellStyleString(style, isInline ? StyleOption::DefaultInlineFormatType
                                                          : StyleOption::DefaultFormatType);
    for (FormatPlaceholder const& placeholder : FormatPlaceholders)
        if (name && std::strcmp(name, placeholder.name) == 0)
            name = GetCellStyleString(style, placeholder.entry);
    if (!name || std::strcmp(name, "RawInputForm") == 0)
        name = InternTextNoCopy("InputForm");
    for (FormatName const& format : FormatNames)
        if (std::strcmp(name, format.name) == 0)
            return {InternTextNoCopy(format.name), format.kind};
    return {name, IsBoxForm(name) ? FormatKind::BoxForm : FormatKind::Other};
}
