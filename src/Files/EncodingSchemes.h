// Files whose first bytes tell how their characters are stored. In memory these are UTF-8, without the mark.
#pragma once

#include <cstdint>
#include <string>

enum class EncodingScheme : std::uint8_t
{
    Bytes, // UTF-8 or any encoding in which ASCII is itself
    MarkedUTF8,
    MarkedUTF16LE,
    MarkedUTF16BE,
    UTF16LE,
    UTF16BE
};

// What cannot be written back byte for byte stays as it is.
EncodingScheme ConvertToUTF8(std::string& text);
// As it goes into the file.
std::string ConvertFromUTF8(std::string text, EncodingScheme encodingScheme);
