// Which font draws which character, as the text resource UnicodeFontMapping says.
#pragma once

#include "Foundation/Types.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// What draws a character: one of the mapping's fonts, and the code to draw in it.
struct GlyphRecord
{
    std::uint8_t font = 0;
    bool fontMayDrawItself =
        false; // a text font that has the character draws it when it draws its own operators
    Unicode glyph = 0;

    friend bool operator==(GlyphRecord const&, GlyphRecord const&) = default;
};

// The glyph of the program's internal font that stands for a character no font has.
inline constexpr Unicode AbsentGlyph = 64;

enum class FontMappingKind : char
{
    Plain = 'N',
    Overscript = 'D', // stands over or under an expression and grows with it
    Horizontal = 'H',
    Vertical = 'V',
};

inline constexpr double FontMappingInfinity = -31945.0;

// One line of the mapping: a character, or a range that takes consecutive glyphs.
struct FontMappingRecord
{
    Unicode first = 0;
    Unicode last = 0;
    FontMappingKind kind = FontMappingKind::Plain;
    GlyphRecord glyph;
    std::uint8_t variantCount = 0; // of a character that stretches
    std::array<std::uint8_t, 4> variants{};
    std::array<std::uint8_t, 4> pieces{};
    double minimum = 0;
    double maximum = FontMappingInfinity;

    friend bool operator==(FontMappingRecord const&, FontMappingRecord const&) = default;
};

struct FontMappingFont
{
    std::string proportional;
    std::string monospaced;
    std::string encoding; // "Automatic" leaves it to the font

    friend bool operator==(FontMappingFont const&, FontMappingFont const&) = default;
};

// The layer that owns the fonts; it gives itself to LoadCharacterTables().
class FontMappingReceiver
{
public:
    virtual ~FontMappingReceiver() = default;

    // The mapping's fonts. The internal font's index is their number.
    virtual void BuildFontMappingFontLists(std::span<FontMappingFont const> fonts) = 0;

    // The records of the mapping, and later those of each include file that a missing character calls for.
    virtual void InstallFontMappingRecords(std::span<FontMappingRecord const> records) = 0;
};

// The mapping's answer for a character. One that no record covers looks into the include files that were not
// read yet. False when there is none: `glyph` is then the internal font's AbsentGlyph.
bool LookupMappedGlyph(Unicode character, GlyphRecord& glyph);

int FontMappingFontCount();
