// What a token looks like: long numbers stand in blocks of digits, tabs have the width that the style says,
// a typed hyphen that subtracts is a minus sign, and an apostrophe behind a function a prime. Everything that
// places a character in a token asks here, so that drawing, carets and line breaks agree.
#pragma once

#include "Boxes/Tokens/BasicBox.h"

#include <memory>
#include <string>
#include <vector>

// Of a run of characters with the pen at the origin: what is drawn, and the room that the characters take.
struct TextExtent
{
    FixCoord left = 0, right = 0, ascent = 0, descent = 0;

    FixCoord width() const { return right - left; }
};

class Graphics;
struct Font;

class TokenDisplay
{
public:
    explicit TokenDisplay(BasicBox const& token);

    Font* font() const { return textFont; }
    // The characters from `start` on as they are shown.
    std::u16string shownText(int start, int end) const;
    TextExtent extent(int start, int end) const;
    TextExtent extent() const { return extent(0, int(text.size())); }
    // Of one character, with the separator behind it.
    FixCoord advance(int index) const;
    // Characters of one block are kept together, where there is a choice.
    bool hasSeparatorBehind(int index) const;
    bool hasBlocks() const { return blocks != nullptr; }

private:
    struct Blocks
    {
        int point = 0, mantissaEnd = 0;
        int wholeBlock = 0, fractionBlock = 0; // 0 when that part has no separators
        std::u16string separators[2], pointText;
    };
    void findBlocks(CellStyle const* style);
    TextExtent measure(std::u16string_view run) const;
    FixCoord tabWidth() const;

    CellStyle const* const style;
    Font* const textFont;
    std::u16string_view const text; // as long as the token's own
    std::unique_ptr<Blocks const> blocks;
};

// The extent of a token that shows as this character.
TextExtent ExtentOfCharacter(CellStyle const* style, Unicode character);

// Draws the characters from `start` on with the pen at that place.
void DrawToken(Graphics& graphics, BasicBox const& token, int start, int end, FixCoord x, FixCoord y);

// A token too wide for its line, in pieces: where each one ends. Every piece but the last is followed by a
// continuation mark, for which there is room. An empty last piece says that the next token begins a line.
struct TokenPieces
{
    std::vector<int> ends;
    FixCoord lastWidth = 0;
};
// A last piece wider than the limit loses its last character to a line of its own, or fills its line.
TokenPieces BreakToken(BasicBox const& token, FixCoord firstLine, FixCoord otherLines, FixCoord lastLimit,
                       bool movesLastCharacter);
// Scripts in front of a letter, as isotopes have them, have none: it neither shows nor takes room.
bool IsMissingBase(BasicBox const& token);
// An entry of a table that nobody has filled in.
bool IsEmptyEntry(BasicBox const& token);
