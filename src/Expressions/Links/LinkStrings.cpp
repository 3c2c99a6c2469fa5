#include "Expressions/Links/LinkStrings.h"

#include "Containers/Map.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/Synaptor.h"

#include <cstring>

namespace {

std::u16string charactersOf(String const& text)
{
    return std::u16string(text.view());
}

}

std::u16string LinkTextToUnicode(char const* linkText)
{
    return linkText ? charactersOf(String(linkText)) : std::u16string();
}

std::u16string_view LinkTextToUnicodeCached(char const* linkText)
{
    if (!linkText)
        return {};
    // The views stay good: the map's entries never move.
    static Map<std::string, std::u16string> converted;
    if (auto const* const known = converted.findNode(linkText))
        return known->value;
    converted.put(linkText, LinkTextToUnicode(linkText), true);
    return converted.findNode(linkText)->value;
}

std::string UnicodeToLinkText(std::u16string_view characters)
{
    return String(characters).toLinkText();
}

std::string LinkTextToBytes(char const* linkText)
{
    const std::u16string characters = LinkTextToUnicode(linkText);
    return {characters.begin(), characters.end()};
}

std::string BytesToLinkText(char const* bytes, int count)
{
    if (!bytes)
        return {};
    const long length = count < 0 ? long(std::strlen(bytes)) : count;
    const auto source = reinterpret_cast<unsigned char const*>(bytes);
    std::string linkText(std::size_t(SYConvertByteString(source, length, nullptr, nullptr)), 0);
    char* cursor = linkText.data();
    SYConvertByteString(source, length, &cursor, cursor + linkText.size());
    return linkText;
}

std::u16string WidenBytes(char const* bytes)
{
    return BytesToUnicode(bytes, false);
}

std::string LinkTextToUTF8(char const* linkText)
{
    return ToUTF8(LinkTextToUnicode(linkText));
}

std::u16string BytesToUnicode(char const* bytes, bool resolveEscapes)
{
    return bytes ? charactersOf(String(bytes, int(std::strlen(bytes)), resolveEscapes)) : std::u16string();
}
