#include "Expressions/Links/LinkStrings.h"

#include "Containers/NMap.h"
#include "Foundation/NData.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/Synaptor.h"

#include <cstring>

namespace {

std::u16string charactersOf(NString const& text)
{
    return std::u16string(text.view());
}

}

std::u16string SYStringToUnicode(char const* linkText)
{
    return linkText ? charactersOf(NString(linkText)) : std::u16string();
}

std::u16string_view SYStringToUnicodeCached(char const* linkText)
{
    if (!linkText)
        return {};
    // The views stay good: the map's entries never move.
    static NMap<std::string, std::u16string> converted;
    if (auto const* const known = converted.findNode(linkText))
        return known->value;
    converted.put(linkText, SYStringToUnicode(linkText), true);
    return converted.findNode(linkText)->value;
}

std::string UnicodeToSYString(std::u16string_view characters)
{
    return NString(characters).getCString();
}

std::string SYStringToCString(char const* linkText)
{
    const std::u16string characters = SYStringToUnicode(linkText);
    return {characters.begin(), characters.end()};
}

std::string ByteCountToSYString(char const* bytes, int count)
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

std::u16string WidenCString(char const* bytes)
{
    return CStringToUnicodeString(bytes, false);
}

std::string SYStringToNativeString(char const* linkText)
{
    return ToUTF8(SYStringToUnicode(linkText));
}

std::u16string CStringToUnicodeString(char const* bytes, bool resolveEscapes)
{
    return bytes ? charactersOf(NString(bytes, int(std::strlen(bytes)), resolveEscapes)) : std::u16string();
}
