#include "Files/StoredText.h"

#include <stdexcept>

StoredText::StoredText(std::string text)
{
    constexpr std::size_t padding = 32;
    const std::size_t length = text.size();
    if (length > std::size_t(LongestStoredText))
        throw std::length_error("a notebook of more than 4 GB");
    text.append(padding, '\0');
    characters = std::make_shared<std::string const>(std::move(text));
    whole = std::string_view(*characters).substr(0, length);
}
