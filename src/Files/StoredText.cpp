#include "Files/StoredText.h"

StoredText::StoredText(std::string text)
{
    constexpr std::size_t padding = 32;
    const std::size_t length = text.size();
    text.append(padding, '\0');
    characters = std::make_shared<std::string const>(std::move(text));
    whole = std::string_view(*characters).substr(0, length);
}
