// What text streams need of fonts: how a font's encoding writes a character. The font layer answers; until
// then every font writes Unicode in two bytes, the high one first.
#pragma once

#include "Foundation/Types.h"

struct Font;

// The double-byte sets differ in which bytes begin a character of two bytes.
enum class CharacterSetKind : int
{
    SingleByte = 2,
    Unicode = 4, // two bytes, the high one first
    UTF8 = 5,
    ShiftJIS = 6,
    MacintoshKorean = 7,
    MacintoshChineseSimplified = 8,
    MacintoshChineseTraditional = 9,
    WindowsKorean = 10,
    WindowsChineseSimplified = 11,
    WindowsChineseTraditional = 12
};

class StreamEncoding
{
public:
    virtual ~StreamEncoding() = default;

    virtual CharacterSetKind kind() const = 0;
    // -1 for a character that the font cannot show. Not asked of Unicode and UTF-8.
    virtual int codeOf(Unicode character) const = 0;
    // Whether the ASCII characters are their own codes.
    virtual bool keepsASCII() const = 0;
};

class StreamFonts
{
public:
    virtual ~StreamFonts() = default;

    // The font that texts for this one are written in: its composite form.
    virtual Font* fontForWriting(Font* font) const;
    // Good as long as the font is.
    virtual const StreamEncoding& encodingOf(Font* font) const;
};

StreamFonts const& GetStreamFonts();
// Null goes back to the answers above. The object stays the caller's.
void SetStreamFonts(const StreamFonts* fonts);
