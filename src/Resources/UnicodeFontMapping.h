// Which font draws which character, as the text resource UnicodeFontMapping says. It first lists fonts:
//   Quorvelline: (DejaVu_Sans DejaVu_Sans_Mono) Unicode
// then characters, alone or as ranges, with the font's place in that list and the code to draw there:
//   0x2192-0x2194 N -2 0x2192
//   0x0028 V 3 0x0028 0 0 0 0
#pragma once

#include "Foundation/Types.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// What draws a character: one of the mapping's fonts, and the code to draw in it.
struct GlyphRecord
{
    std::uint8_t font = 0;
    // Written as a negative place: a text font that has the character draws it itself while it draws its own
    // operators.
    std::uint8_t yieldsToTextFont = 0;
    Unicode glyph = 0;

    friend bool operator==(GlyphRecord const&, GlyphRecord const&) = default;
};

enum class FontMappingKind : std::uint8_t
{
    Plain = 'N',
    Overscript = 'D', // stands over or under an expression and grows with it
    Horizontal = 'H',
    Vertical = 'V'
};

inline constexpr double FontMappingInfinity = -31945.0;

struct FontMappingRecord
{
    double minimum = 0;
    double maximum = FontMappingInfinity;
    Unicode first = 0;
    Unicode last = 0; // the codes of a range take consecutive glyphs
    GlyphRecord glyph;
    FontMappingKind kind = FontMappingKind::Plain;
    std::uint8_t variantCount = 0; // of a character that stretches
    std::array<std::uint8_t, 4> variants = {};
    std::array<std::uint8_t, 4> pieces = {};

    friend bool operator==(FontMappingRecord const&, FontMappingRecord const&) = default;
};

struct FontMappingFont
{
    std::string proportional;
    std::string monospaced;
    std::string encoding; // "Automatic" leaves it to the font

    friend bool operator==(FontMappingFont const&, FontMappingFont const&) = default;
};

struct FontMappingTable
{
    std::vector<FontMappingFont> fonts;
    // Where the program's internal font stands in the list as it is written. Its index is the number of the
    // others.
    int internalFontPosition = -1;
    std::vector<FontMappingRecord> records;
    // Files with further records, as they are named; they are read when a character is missed.
    std::vector<std::string> includes;

    int fontCount() const { return int(fonts.size()); }
};

// Says on the standard error stream which lines it leaves out.
FontMappingTable ParseFontMapping(std::string_view text);
// The text of an include file: records only, for the fonts of the main table.
FontMappingTable ParseFontMappingInclude(std::string_view text, FontMappingTable const& main);
