#include "Resources/CharacterTables.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/CacheFiles.h"
#include "Resources/CharacterPages.h"
#include "Resources/CharacterSyntax.h"
#include "Resources/CharacterTableCaches.h"
#include "Resources/TextResources.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <fstream>
#include <iterator>

namespace {

constexpr Unicode signForMissing = 64; // in the internal font

// The mapping as it is looked up: what is plain for each character, and what is still to be read.
struct MappedGlyphs
{
    FontMappingReceiver* receiver = nullptr;
    FontMappingTable table;
    CharacterPages<GlyphRecord> glyphs;
    std::vector<std::string> includes; // the first of them have been read
    std::size_t includesRead = 0;

    GlyphRecord absent() const { return {std::uint8_t(table.fontCount()), false, signForMissing}; }
};

MappedGlyphs& theMapping()
{
    static Everlasting<MappedGlyphs> only;
    return *only;
}

// The tables made from a file: those of the last run where they still fit, else made anew and kept.
template <class Table>
Table loadTable(std::string const& path, std::optional<Table> (*readCache)(std::string const&, std::uint32_t),
                bool (*writeCache)(std::string const&, std::uint32_t, Table const&), auto const& parse)
{
    const std::string cache = CacheFileName(path, CacheKind::PackedTable);
    const std::uint32_t stamp = CacheStamp(path);
    if (!CleanStartFlag)
        if (std::optional<Table> table = readCache(cache, stamp))
            return std::move(*table);
    Table table = parse();
    writeCache(cache, stamp, table);
    return table;
}

bool loadNames()
{
    const TextResourceFile* const file = GetTextResourceFile(TextResource::UnicodeCharacters);
    if (!file) {
        ReportSeriousError(TextResource::couldntFindUnicodeCharactersTextResource);
        return false;
    }
    SetUpCharacterLookups(loadTable<CharacterDescriptions>(
        file->path, ReadCharacterDescriptionsCache, WriteCharacterDescriptionsCache, [] {
            return ParseUnicodeCharacters(GetTextResource(TextResource::UnicodeCharacters).value_or(""));
        }));
    SYSetCharacterNames([](std::string_view name) { return CharacterNames().find(name); });
    return true;
}

void installRecords(FontMappingTable const& table)
{
    MappedGlyphs& mapping = theMapping();
    for (FontMappingRecord const& record : table.records)
        for (int code = record.first; code <= record.last; ++code) {
            GlyphRecord glyph = record.glyph;
            glyph.glyph = Unicode(glyph.glyph + code - record.first);
            mapping.glyphs.set(Unicode(code), glyph);
        }
    mapping.receiver->InstallFontMappingRecords(table.records);
}

void addIncludes(FontMappingTable const& table)
{
    for (std::string const& name : table.includes) {
        std::vector<std::string>& includes = theMapping().includes;
        std::string path = FindTextResourceFile(name);
        if (path.empty())
            ReportErrorOfObject(TextResource::couldntFindUnicodeMappingFile, name);
        else if (std::ranges::find(includes, path) == includes.end())
            includes.push_back(std::move(path));
    }
}

bool loadMapping(FontMappingReceiver& receiver)
{
    const TextResourceFile* const file = GetTextResourceFile(TextResource::UnicodeFontMapping);
    if (!file) {
        ReportSeriousError(TextResource::couldntFindUnicodeFontMappingTextResource);
        return false;
    }
    MappedGlyphs& mapping = theMapping();
    mapping.receiver = &receiver;
    mapping.table = loadTable<FontMappingTable>(file->path, ReadFontMappingCache, WriteFontMappingCache, [] {
        return ParseFontMapping(GetTextResource(TextResource::UnicodeFontMapping).value_or(""));
    });
    mapping.glyphs.clear(mapping.absent());
    mapping.includes.clear();
    mapping.includesRead = 0;
    receiver.BuildFontMappingFontLists(mapping.table.fonts);
    installRecords(mapping.table);
    addIncludes(mapping.table);
    mapping.table.records = {};
    return true;
}

// A file that cannot be read counts as one without records.
void loadNextInclude()
{
    MappedGlyphs& mapping = theMapping();
    std::ifstream file(mapping.includes[mapping.includesRead++], std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    const FontMappingTable include = ParseFontMappingInclude(text, mapping.table);
    installRecords(include);
    addIncludes(include);
}

}

bool LoadCharacterTables(FontMappingReceiver* receiver)
{
    return loadNames() && (!receiver || loadMapping(*receiver));
}

bool LookupMappedGlyph(Unicode character, GlyphRecord& glyph)
{
    MappedGlyphs& mapping = theMapping();
    glyph = mapping.glyphs[character];
    while (glyph == mapping.absent() && mapping.includesRead < mapping.includes.size()) {
        loadNextInclude();
        glyph = mapping.glyphs[character];
    }
    return glyph != mapping.absent();
}
