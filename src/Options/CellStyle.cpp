#include "Options/CellStyle.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Options/BoxForms.h"
#include "Options/BoxMetaclass.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"
#include "Options/Styles/OptionRules.h"
#include "Options/Styles/StyleEditor.h"

#include <algorithm>
#include <cstring>

namespace {

bool hasSetBits(StyleGroup const* group)
{
    return std::ranges::any_of(group->setBits, [](std::uint64_t word) { return word != 0; });
}

BoxMetaclass const* metaclassFor(sCellStyle const* style, NMenuCommand option)
{
    BoxMetaclassShared const* const type = BoxTypeOfOption(option);
    if (!type || !style->boxOptions)
        return nullptr;
    return style->boxOptions->metaclasses[std::size_t(type->typeNumber)].get();
}

bool setsOptionOfGroup(sCellStyle const* style, NMenuCommand group)
{
    for (int command = int(group) + 1; command <= int(lastPublicCellStyleCom); ++command)
        if (CommandParentOption(NMenuCommand(command)) == group &&
            CellStyleSetsOption(style, NMenuCommand(command)))
            return true;
    return false;
}

}

std::span<CellStylePlace const> AllStyleOptions()
{
    return {CellStyleCommandTable, CellStyleCommandCount};
}

bool CellStyleSetsOption(sCellStyle const* style, NMenuCommand option)
{
    if (CommandValueClass(option) == OptionClass::Group)
        return setsOptionOfGroup(style, option);
    switch (CommandOwner(option)) {
    case OptionOwner::Style:
        return CellStyleSetsOption(style, CommandCellStyleCommand(option));
    case OptionOwner::Font:
        return NoteFontHasOption(style->font, option);
    case OptionOwner::Box: {
        BoxMetaclass const* const holder = metaclassFor(style, option);
        return holder && holder->hasOption(option);
    }
    default:
        return false;
    }
}

FullFormPlusCache const* CellStyleOptionValue(sCellStyle const* style, NMenuCommand option)
{
    if (CommandValueClass(option) == OptionClass::Group)
        return nullptr;
    switch (CommandOwner(option)) {
    case OptionOwner::Style:
        return OptionValueRead(style, CommandCellStyleCommand(option));
    case OptionOwner::Font:
        return GetNoteFontOption(style->font, option);
    case OptionOwner::Box: {
        BoxMetaclass const* const holder = metaclassFor(style, option);
        return holder ? holder->option(option) : nullptr;
    }
    default:
        return nullptr;
    }
}

bool CellStyleHasValues(sCellStyle const* style)
{
    return std::ranges::any_of(style->groups, hasSetBits) || NoteFontHasOptions(style->font) ||
           (style->boxOptions && style->boxOptions->hasValues);
}

bool CellStyleHasValuesNotIn(sCellStyle const* style, sCellStyle const* other)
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
        BoxMetaclass const* const own = style->boxOptions->metaclasses[type].get();
        BoxMetaclass const* const theirs =
            other->boxOptions ? other->boxOptions->metaclasses[type].get() : nullptr;
        if (own && own->optionsPresent() & ~(theirs ? theirs->optionsPresent() : 0))
            return true;
    }
    return false;
}

sCellStyle* HotCellStyle(sCellStyle* style)
{
    const bool isHot = GetCellStyleBool(style, CellStyleCommand::IActive) ||
                       setsOptionOfGroup(style, NMenuCommand::CounterBoxOptions) ||
                       setsOptionOfGroup(style, NMenuCommand::ValueBoxOptions) ||
                       setsOptionOfGroup(style, NMenuCommand::OptionValueBoxOptions);
    return isHot ? style : nullptr;
}

sCellStyle* SetCellStyleFlag(sCellStyle* style, NMenuCommand option, bool isOn)
{
    switch (CommandOwner(option)) {
    case OptionOwner::Style:
        return SetCellStyleFlag(style, CommandCellStyleCommand(option), isOn);
    case OptionOwner::Font:
        return CellStyleWithNoteFont(style, SetNoteFontOptionFlag(style->font, option, isOn));
    case OptionOwner::Box: {
        BoxMetaclass const* const holder = metaclassFor(style, option);
        if (!holder)
            return style;
        const BoxMetaclassRef marked = holder->markOptions(std::span(&option, 1), isOn);
        return CellStyleWithBoxCellStyle(style, BoxCellStyleSetMetaclass(style->boxOptions, marked.get()));
    }
    default:
        return style;
    }
}

ExprRef CellStyleSubValue(sCellStyle const* style, NMenuCommand option, char const* key, char const* subKey)
{
    FullFormPlusCache const* const value = CellStyleOptionValue(style, option);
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
    CellStyleCommand entry;
};
constexpr FormatPlaceholder FormatPlaceholders[] = {
    {"DefaultTextFormatType", CellStyleCommand::CommonDefaultFormatTypesText},
    {"DefaultInputFormatType", CellStyleCommand::CommonDefaultFormatTypesInput},
    {"DefaultOutputFormatType", CellStyleCommand::CommonDefaultFormatTypesOutput},
    {"DefaultTextInlineFormatType", CellStyleCommand::CommonDefaultFormatTypesTextInline},
    {"DefaultInputInlineFormatType", CellStyleCommand::CommonDefaultFormatTypesInputInline},
    {"DefaultOutputInlineFormatType", CellStyleCommand::CommonDefaultFormatTypesOutputInline}};

}

DefaultFormat GetStyleDefaultFormatType(sCellStyle const* style, bool isInline)
{
    char const* name = GetCellStyleString(style, isInline ? CellStyleCommand::DefaultInlineFormatType
                                                          : CellStyleCommand::DefaultFormatType);
    for (FormatPlaceholder const& placeholder : FormatPlaceholders)
        if (name && std::strcmp(name, placeholder.name) == 0)
            name = GetCellStyleString(style, placeholder.entry);
    if (!name || std::strcmp(name, "RawInputForm") == 0)
        name = InternCStringNoCopy("InputForm");
    for (FormatName const& format : FormatNames)
        if (std::strcmp(name, format.name) == 0)
            return {InternCStringNoCopy(format.name), format.kind};
    return {name, IsBoxForm(name) ? FormatKind::BoxForm : FormatKind::Other};
}
