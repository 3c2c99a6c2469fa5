// Cuts the text of a PostScript program into tokens.
#pragma once

#include "PostScript/PSObjects.h"

#include <optional>

class PSReader
{
public:
    explicit PSReader(std::string_view text) : next(text.data()), end(text.data() + text.size()) {}

    enum class Kind
    {
        End,
        Number,
        LiteralName,
        Name, // with the brackets
        String
    };
    struct Token
    {
        Kind kind = Kind::End;
        std::string_view text;
        double number = 0;
    };
    // Good until the next call.
    Token read();

    // The data of pictures and sounds, digits behind the operator that reads them: so many of them, as one
    // number; nothing where the text ends before. Blanks don't count, and what is no digit is 0.
    std::optional<std::uint32_t> readDigits(int count);
    void skipLine();
    std::size_t charactersLeft() const { return std::size_t(end - next); }

private:
    Token readString();
    Token readHexString();
    Token readWord();
    // What the characters behind a backslash stand for; nothing for a line end.
    std::optional<char> readEscape();

    char const* next;
    char const* end;
    std::string string;
};
