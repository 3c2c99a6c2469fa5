// The text of a token that is no function, in the forms in which it can be read.
#pragma once

#include "Synaptor/Synaptor.h"

#include <string>
#include <string_view>

enum class TextForm
{
    Characters, // 16 bits each
    Bytes,      // a character up to 255 is its byte, one above its escape
    LinkText,
};

class LinkTokenText
{
public:
    explicit LinkTokenText(SYToken const& token);
    LinkTokenText(LinkTokenText const&) = delete;

    std::size_t size() const { return wide.empty() ? narrow.size() : wide.size(); }
    char16_t operator[](std::size_t index) const
    {
        return wide.empty() ? static_cast<unsigned char>(narrow[index]) : wide[index];
    }
    // How long the text is in this form from a character on.
    std::size_t length(TextForm form, std::size_t from = 0) const;
    static std::size_t length(TextForm form, char16_t character);

    // Its bytes when it has no character above 255.
    bool isNarrow() const { return wide.empty(); }
    std::string_view bytes() const { return narrow; }

private:
    std::string_view narrow;
    std::u16string_view wide; // empty when all characters are below 256
    std::string numberText;
    std::u16string decoded;
};
