// The table of characters that stretch: with what they enclose, with what they span, or over an expression.
// A stretched character is one of the font's ready sizes, or is put together from pieces.
#pragma once

#include "Foundation/Types.h"

#include <array>
#include <span>

// The sign of a root and the bar that lengthens it, as characters of their own.
constexpr Unicode RadicalSignCharacter = 0xF3A6, RadicalBarCharacter = 0xF3A7;

// The numbers are those of the box types that draw them.
enum class StretchKind : std::uint8_t
{
    Horizontal = 17,
    Vertical = 18,
    HorizontalLine = 19,
    VerticalLine = 20,
    Script = 73
};

struct StretchyCharacter
{
    static constexpr int MostSizes = 8;
    static constexpr double Unlimited = -31945.0;

    enum Piece : std::uint8_t
    {
        TopPiece = 2, // or left
        MiddlePiece = 4,
        BottomPiece = 8, // or right
        NoExtender = 16  // only the ready sizes serve
    };

    Unicode character = 0;
    StretchKind kind = StretchKind::Vertical;
    std::uint8_t fontIndex = 0; // the component that holds the glyphs
    std::uint8_t pieceFlags = NoExtender;
    std::uint8_t sizeCount = 0;
    // Smallest first; without a ready size the first entry is the extender.
    std::array<std::uint16_t, MostSizes> sizeGlyphs{};
    std::uint16_t topGlyph = 0;
    std::uint16_t middleGlyph = 0;
    std::uint16_t bottomGlyph = 0;
    std::uint16_t extenderGlyph = 0; // repeated between the pieces
    // The least and the largest size, in ems, for a style that leaves them open.
    double minSize = 0;
    double maxSize = Unlimited;

    // Drawn as a plain line, whatever the fonts have.
    bool isRule() const { return kind == StretchKind::HorizontalLine || kind == StretchKind::VerticalLine; }
    bool isVertical() const { return kind == StretchKind::Vertical || kind == StretchKind::VerticalLine; }
};

// The glyphs of a stretched character; 0 for a piece that it lacks.
struct StretchGlyphs
{
    std::array<std::uint16_t, StretchyCharacter::MostSizes> sizes{};
    int sizeCount = 0;
    std::uint16_t top = 0;
    std::uint16_t middle = 0;
    std::uint16_t bottom = 0;
    std::uint16_t extender = 0;
};

enum class StretchUse : std::uint8_t
{
    AcrossLine,
    UpAndDown,
    LargeOperator // up and down, and its second size is that of formulas by themselves
};
// What the formula font offers for the character.
StretchGlyphs GetStretchGlyphs(char32_t character, StretchUse use);

// Replaces an earlier record of the character.
void AddStretchyCharacter(Unicode character, StretchKind kind, int fontIndex, StretchGlyphs const& glyphs,
                          double minSize, double maxSize);

// Null for a character that does not stretch, also where no font has its sizes. Those that stand over an
// expression have a table of their own. A record stays where it is for the whole run.
const StretchyCharacter* FindStretchyCharacter(Unicode character);
const StretchyCharacter* FindStretchyScriptCharacter(Unicode character);
inline bool IsStretchyCharacter(Unicode character)
{
    return FindStretchyCharacter(character) != nullptr;
}
inline bool IsStretchyScriptCharacter(Unicode character)
{
    return FindStretchyScriptCharacter(character) != nullptr;
}
