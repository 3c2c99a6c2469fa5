#include "Text/Spelling/Letters.h"

#include <cwctype>
#include <locale.h>

namespace {

// Whatever the user's locale is.
locale_t allScripts()
{
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", locale_t());
    return locale;
}

// Most text is decided without the tables.
constexpr bool isASCII(char32_t character)
{
    return character < 0x80;
}
constexpr bool isASCIILetter(char32_t character)
{
    return (character | 0x20) >= 'a' && (character | 0x20) <= 'z';
}

char16_t lowered(char16_t character)
{
    if (isASCII(character))
        return isASCIILetter(character) ? char16_t(character | 0x20) : character;
    return char16_t(towlower_l(wint_t(character), allScripts()));
}

}

bool IsLetter(char32_t character)
{
    if (isASCII(character))
        return isASCIILetter(character);
    return iswalpha_l(wint_t(character), allScripts()) && !IsDigit(character);
}

bool IsDigit(char32_t character)
{
    return iswdigit_l(wint_t(character), allScripts());
}

bool IsUpperCase(char32_t character)
{
    return iswupper_l(wint_t(character), allScripts());
}

bool IsLowerCase(char32_t character)
{
    return iswlower_l(wint_t(character), allScripts());
}

std::u16string ToLowerCase(std::u16string_view text)
{
    std::u16string lower(text);
    for (char16_t& character : lower)
        character = lowered(character);
    return lower;
}

std::u16string ToTitleCase(std::u16string_view text)
{
    std::u16string title = ToLowerCase(text);
    if (!title.empty())
        title.front() = char16_t(towupper_l(wint_t(text.front()), allScripts()));
    return title;
}
