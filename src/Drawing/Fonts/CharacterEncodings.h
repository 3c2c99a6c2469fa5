// What the codes of a text mean in a font.
#pragma once

#include "Foundation/Streams/StreamEncoding.h"
#include "Foundation/Types.h"

#include <string>
#include <string_view>
#include <vector>

struct Font;

// The encoding of a font's texts; without one of its own they are UTF-8.
class FontEncoding : public StreamEncoding
{
public:
    // By name; good until the program ends.
    static const FontEncoding& named(const char* name);
    static const FontEncoding& of(const Font* font);

    // Reads the first character or glyph code of the bytes and answers how many they were, at least 1.
    virtual int decode(std::string_view bytes, char32_t& code) const = 0;
    // All of them; what lies beyond 16 bits takes two.
    std::u16string decodeText(std::string_view bytes) const;
    // Writes the characters that the encoding has, and a question mark for any other.
    std::string encode(std::u16string_view text) const;
    int charactersOf(Unicode* codes, int n) const;
};

// Those that text can be read and written in, by their names.
std::vector<std::string> CharacterEncodingNames();

// Replaces the codes up to 255 by the characters that they stand for, and private codes by those that they
// are drawn as.
std::u16string DecodeFontCodes(std::u16string_view codes, const Font* font);

// The encoding that the character set of a rich text names.
const char* CharsetToEncoding(int charset);

// Tells text streams how fonts write.
void ConnectFontsToStreams();
