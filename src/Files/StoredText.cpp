#include "Files/StoredText.h"

#include <stdexcept>

StoredText::StoredText(std::string text) : characters(std::move(text)), length(characters.size())
{
    constexpr std::size_t padding = 32;
    if (length > std::size_t(LongestStoredText))
        throw std::length_error("a notebook of more than 4 GB");
    characters.append(padding, '\0');
}
