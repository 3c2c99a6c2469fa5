#include "Resources/CharacterTableCaches.h"

#include "Resources/PackedValues.h"

#include <algorithm>

namespace {

void write(PackedWriter& file, CharacterNameList const& list)
{
    file.table(list.codes);
    file.table(list.offsets);
    file.text(list.text);
}

CharacterNameList readNames(PackedReader& file)
{
    CharacterNameList list;
    list.codes = file.table<Unicode>();
    list.offsets = file.table<std::uint32_t>();
    list.text = file.text();
    return list;
}

void write(PackedWriter& file, FontMappingFont const& font)
{
    file.text(font.proportional);
    file.text(font.monospaced);
    file.text(font.encoding);
}

bool isValid(SyntaxRow const& row)
{
    return row.type <= WhitespaceToken && row.group <= LexicalGroup::None;
}

bool isValid(FontMappingTable const& table)
{
    return std::ranges::all_of(table.records, [&table](FontMappingRecord const& record) {
        return record.glyph.font <= table.fontCount() && record.variantCount <= record.variants.size();
    });
}

}

std::optional<CharacterDescriptions> ReadCharacterDescriptionsCache(std::string const& path,
                                                                    std::uint32_t stamp)
{
    PackedReader file(path);
    if (file.number() != stamp)
        return std::nullopt;
    CharacterDescriptions names;
    names.longNames = readNames(file);
    names.shortNames = readNames(file);
    names.classes = file.table<SyntaxRow>();
    names.patterns = readNames(file);
    names.openPairs = file.table<CharacterPair>();
    names.nonBreaking = file.table<CharacterPair>();
    const bool isValidTable =
        names.longNames.isValid() && names.shortNames.isValid() && names.patterns.isValid() &&
        std::ranges::all_of(names.classes, [](auto const& row) { return isValid(row); });
    if (!file.isComplete() || !isValidTable)
        return std::nullopt;
    return names;
}

bool WriteCharacterDescriptionsCache(std::string const& path, std::uint32_t stamp,
                                     CharacterDescriptions const& names)
{
    PackedWriter file(path);
    file.number(stamp);
    write(file, names.longNames);
    write(file, names.shortNames);
    file.table(names.classes);
    write(file, names.patterns);
    file.table(names.openPairs);
    file.table(names.nonBreaking);
    return file.commit();
}

std::optional<FontMappingTable> ReadFontMappingCache(std::string const& path, std::uint32_t stamp)
{
    PackedReader file(path);
    if (file.number() != stamp)
        return std::nullopt;
    FontMappingTable table;
    table.internalFontPosition = int(file.number());
    table.fonts.resize(file.countOf(1));
    for (FontMappingFont& font : table.fonts) {
        font.proportional = file.text();
        font.monospaced = file.text();
        font.encoding = file.text();
    }
    table.includes.resize(file.countOf(1));
    for (std::string& include : table.includes)
        include = file.text();
    table.records = file.table<FontMappingRecord>();
    if (!file.isComplete() || !isValid(table))
        return std::nullopt;
    return table;
}

bool WriteFontMappingCache(std::string const& path, std::uint32_t stamp, FontMappingTable const& table)
{
    PackedWriter file(path);
    file.number(stamp);
    file.number(table.internalFontPosition);
    file.number(table.fontCount());
    for (FontMappingFont const& font : table.fonts)
        write(file, font);
    file.number(std::int64_t(table.includes.size()));
    for (std::string const& include : table.includes)
        file.text(include);
    file.table(table.records);
    return file.commit();
}
