#include "Resources/UnicodeFontMapping.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/SystemQueries.h"
#include "Resources/TableLines.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <optional>

namespace {

constexpr int largestFontCount = 237;
constexpr std::size_t largestIncludeCount = 32;
constexpr std::string_view fontKeyword = "Quorvelline:";
constexpr std::string_view internalFontName = "QuorvellineInternal";

std::string withSpaces(std::string_view name)
{
    std::string text(name);
    std::ranges::replace(text, '_', ' ');
    return text;
}

std::string encodingOf(std::string_view word)
{
    if (word.empty())
        return "Automatic";
    if (word == "ChineseSimplified" || word == "ChineseTraditional" || word == "Korean")
        return "Macintosh" + std::string(word);
    return word == "Japanese" ? "ShiftJIS" : std::string(word);
}

// The two names of "(Proportional Monospaced)", or one for both.
FontMappingFont readFontNames(TableFields& fields)
{
    fields.skipSpace();
    if (!fields.take('(')) {
        const std::string name = withSpaces(fields.word());
        return {name, name, {}};
    }
    FontMappingFont font{withSpaces(fields.word()), {}, {}};
    std::string_view second = fields.word();
    if (second.ends_with(')')) {
        second.remove_suffix(1);
    } else {
        const std::string found(fields.remainder());
        std::fprintf(stderr,
                     "Two font names must be between parens -- ')' not found, at '%.20s' found instead\n",
                     found.c_str());
    }
    font.monospaced = withSpaces(second);
    return font;
}

void readFontList(TableLines& lines, FontMappingTable& table)
{
    while (lines.next()) {
        TableFields fields(lines.line());
        fields.skipSpace();
        if (fields.isAtEnd() || fields.peek() == '#')
            continue;
        if (!TableFields(fields).remainder().starts_with(fontKeyword)) {
            lines.takeBack();
            break;
        }
        fields.upTo(":");
        FontMappingFont font = readFontNames(fields);
        if (font.proportional.empty())
            continue;
        if (table.fontCount() == largestFontCount) {
            ReportErrorOfObject(TextResource::tooManyUnicodeSubfonts);
            break;
        }
        font.encoding = encodingOf(fields.word());
        if (font.proportional == internalFontName)
            table.internalFontPosition = table.fontCount();
        else
            table.fonts.push_back(std::move(font));
    }
    if (table.internalFontPosition < 0)
        table.internalFontPosition = table.fontCount();
}

class MappingLine
{
public:
    MappingLine(FontMappingTable& table, TableLines const& lines)
        : table(table), fields(lines.line()), number(lines.number())
    {}

    void parse()
    {
        fields.skipSpace();
        if (fields.isAtEnd() || fields.peek() == '#')
            return;
        record.first = fields.character();
        record.last = fields.take('-') ? fields.character() : record.first;
        fields.skipSpace();
        const char kind = fields.peek();
        if (kind == 'I') {
            parseInclude();
            return;
        }
        if (kind == 'B') {
            fail("Box character types not yet implemented");
            return;
        }
        if (kind != 'N' && kind != 'D' && kind != 'H' && kind != 'V') {
            fail("character type");
            return;
        }
        fields.take(kind);
        record.kind = FontMappingKind(kind);
        if (parseFont() && (record.kind == FontMappingKind::Plain ? parseGlyph() : parseStretching()))
            table.records.push_back(record);
    }

private:
    bool fail(char const* field) const
    {
        ReportCharacterTableError(number, field);
        return false;
    }

    void parseInclude()
    {
        fields.word();
        const std::string_view name = fields.remainder();
        if (name.empty())
            fail("Bad include file");
        else if (table.includes.size() == largestIncludeCount)
            std::fprintf(stderr, "Too many include files. Max %d\n", int(largestIncludeCount));
        else
            table.includes.emplace_back(name);
    }

    // The internal font counts at its place in the list, and comes last among the indexes.
    bool parseFont()
    {
        const long written = fields.integer();
        const long place = std::abs(written);
        if (place > table.fontCount())
            return fail("font index");
        const long index = place == table.internalFontPosition  ? table.fontCount()
                           : place > table.internalFontPosition ? place - 1
                                                                : place;
        record.glyph.font = std::uint8_t(index);
        record.glyph.yieldsToTextFont = written < 0;
        return true;
    }

    bool parseGlyph()
    {
        record.glyph.glyph = Unicode(fields.integer());
        return true;
    }

    bool parseStretching()
    {
        if (!parseVariants())
            return false;
        for (std::uint8_t& piece : record.pieces)
            piece = std::uint8_t(fields.integer());
        fields.skipSpace();
        return !fields.take('(') || parseSizes();
    }

    // One glyph, or "(" up to four sizes of it ")".
    bool parseVariants()
    {
        fields.skipSpace();
        if (!fields.take('(')) {
            record.glyph.glyph = Unicode(fields.integer());
            record.variants[0] = std::uint8_t(record.glyph.glyph);
            record.variantCount = 1;
            return true;
        }
        for (fields.skipSpace(); !fields.take(')'); fields.skipSpace()) {
            if (record.variantCount == record.variants.size() || fields.isAtEnd())
                return fail("Bad format or too many characters inside (...)");
            const Unicode glyph = Unicode(fields.integer());
            if (record.variantCount == 0)
                record.glyph.glyph = glyph;
            record.variants[record.variantCount++] = std::uint8_t(glyph);
        }
        return true;
    }

    // Behind the "(": a maximum, or a minimum and a maximum.
    bool parseSizes()
    {
        const std::optional<double> first = fields.real(FontMappingInfinity);
        fields.skipSpace();
        const bool isAlone = fields.peek() == ')';
        const std::optional<double> second = isAlone ? first : fields.real(FontMappingInfinity);
        fields.skipSpace();
        if (!first || !second || !fields.take(')'))
            return fail("min/max position");
        record.minimum = isAlone ? 0 : *first;
        record.maximum = *second;
        return true;
    }

    FontMappingTable& table;
    TableFields fields;
    const int number;
    FontMappingRecord record;
};

// "#if SYSTEM", "#else" and "#endif" at the start of a line choose lines for one system; they do not nest.
void readRecords(TableLines& lines, FontMappingTable& table)
{
    bool skips = false;
    while (lines.next()) {
        const std::string_view line = lines.line();
        if (skips) {
            skips = !line.starts_with("#endif") && !line.starts_with("#else");
        } else {
            skips = line.starts_with("#else") ||
                    (line.starts_with("#if ") && !line.substr(4).starts_with(SystemFamilyWord));
            if (!skips)
                MappingLine(table, lines).parse();
        }
    }
}

}

FontMappingTable ParseFontMapping(std::string_view text)
{
    FontMappingTable table;
    TableLines lines(text);
    readFontList(lines, table);
    readRecords(lines, table);
    return table;
}

FontMappingTable ParseFontMappingInclude(std::string_view text, FontMappingTable const& main)
{
    FontMappingTable table{main.fonts, main.internalFontPosition, {}, {}};
    TableLines lines(text);
    readRecords(lines, table);
    return table;
}
