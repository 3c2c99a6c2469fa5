#include "Drawing/Fonts/FontMapping.h"

#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/FormulaFont.h"
#include "Drawing/Fonts/Faces/GlyphSet.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/FontTables.h"
#include "Drawing/Fonts/StretchyCharacters.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/Text/TextDecoding.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/CharacterSyntax.h"
#include "Resources/TextResources.h"

#include <map>
#include <sstream>
#include <vector>

namespace {

std::vector<FontMappingFont> mappedFonts;
// Kept for the day when the fonts change, and with them the numbers of their glyphs.
std::map<std::pair<Unicode, bool>, FontMappingRecord> spanRecords;

FormulaFont* formulaFontOf(std::string_view family)
{
    return FontFace::get(family, {}).formulaFont();
}

// The mapping's family, or another whose font has the tables for formulas.
std::string chooseFormulaFamily(std::string const& wanted)
{
    for (std::string const& family : {wanted, std::string("DejaVu Math TeX Gyre")})
        if (FontFace::isInstalled(family) && formulaFontOf(family))
            return family;
    for (std::string const& family : GetInstalledFontFamilies())
        if (formulaFontOf(family))
            return family;
    return wanted;
}

void substituteFormulaFamily()
{
    std::string wanted;
    for (FontMappingFont const& font : mappedFonts)
        if (font.encoding == GlyphSet::MathGlyphs)
            wanted = font.proportional;
    if (wanted.empty())
        return;
    const std::string family = chooseFormulaFamily(wanted);
    for (FontMappingFont& font : mappedFonts)
        if (font.proportional == wanted)
            font.proportional = font.monospaced = family;
}

StretchKind spanKindOf(FontMappingKind kind)
{
    switch (kind) {
    case FontMappingKind::Horizontal:
        return StretchKind::Horizontal;
    case FontMappingKind::Overscript:
        return StretchKind::Script;
    default:
        return StretchKind::Vertical;
    }
}

StretchUse stretchUseOf(FontMappingRecord const& record)
{
    if (record.kind != FontMappingKind::Vertical)
        return StretchUse::AcrossLine;
    const LexicalClass* const info = LexicalClassFor(record.first);
    return info && info->marked ? StretchUse::LargeOperator : StretchUse::UpAndDown;
}

void addSpanCharacter(FontMappingRecord const& record)
{
    AddStretchyCharacter(record.first, spanKindOf(record.kind), record.glyph.font,
                         GetStretchGlyphs(record.glyph.glyph, stretchUseOf(record)), record.minimum,
                         record.maximum);
}

class FontChain final : public FontMappingReceiver
{
public:
    void BuildFontMappingFontLists(std::span<const FontMappingFont> fonts) override
    {
        mappedFonts.assign(fonts.begin(), fonts.end());
        substituteFormulaFamily();
        RebuildFontTables();
    }

    void InstallFontMappingRecords(std::span<const FontMappingRecord> records) override
    {
        for (FontMappingRecord const& record : records) {
            if (record.kind == FontMappingKind::Plain)
                continue;
            spanRecords[{record.first, record.kind == FontMappingKind::Overscript}] = record;
            addSpanCharacter(record);
        }
    }
};

// Lines of a code and the characters that it is drawn as, all hexadecimal.
std::map<char32_t, std::u32string> readPrivateShapes()
{
    std::map<char32_t, std::u32string> shapes;
    std::istringstream lines(GetTextResource(TextResource::PrivateCharacterShapes).value_or(""));
    for (std::string line; std::getline(lines, line);) {
        std::istringstream codes(line);
        std::uint32_t character, shown;
        if (codes >> std::hex >> character)
            while (codes >> shown)
                shapes[character] += char32_t(shown);
    }
    return shapes;
}

}

bool InitFontTables()
{
    if (FontFace::get("serif", {}).glyphOf('a') == 0)
        RecordErrorQuietly(kUntranslatedMessage, "No fonts are installed: text cannot be shown.");
    static FontChain chain;
    ConnectFontsToStreams();
    RegisterFontValues();
    return LoadCharacterTables(&chain);
}

std::span<const FontMappingFont> MappedFonts()
{
    return mappedFonts;
}

int InternalFontIndex()
{
    return std::max(int(mappedFonts.size()), FontChainPlaces::PlainFont);
}

std::string_view PlainTextFamily(bool isMonospaced)
{
    if (int(mappedFonts.size()) <= FontChainPlaces::PlainFont)
        return isMonospaced ? "DejaVu Sans Mono" : "DejaVu Sans";
    FontMappingFont const& font = mappedFonts[FontChainPlaces::PlainFont];
    return isMonospaced ? font.monospaced : font.proportional;
}

std::string_view FormulaFamily()
{
    for (FontMappingFont const& font : mappedFonts)
        if (font.encoding == GlyphSet::MathGlyphs)
            return font.proportional;
    return "TeX Gyre Pagella Math";
}

void InstallStretchyCharacters()
{
    for (auto const& [character, record] : spanRecords)
        addSpanCharacter(record);
}

std::u32string_view PrivateCharacterShape(char32_t character)
{
    static const std::map<char32_t, std::u32string> shapes = readPrivateShapes();
    const auto found = shapes.find(character);
    return found == shapes.end() ? std::u32string_view() : found->second;
}

std::u16string WithPrivateCharactersAsDrawn(std::u16string_view text)
{
    constexpr char16_t alignmentMarker = 0xF760; // shows nothing
    std::u16string drawn;
    for (const char16_t character : text)
        if (std::u32string_view const shape = PrivateCharacterShape(character); shape.empty())
            drawn.append(character != alignmentMarker, character);
        else
            for (const char32_t shown : shape)
                AppendCharacter(drawn, shown);
    return drawn;
}
