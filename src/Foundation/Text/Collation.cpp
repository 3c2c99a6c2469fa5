#include "Foundation/Text/Collation.h"

#include "Foundation/String.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <iconv.h>
#include <string>

namespace {

constexpr std::string_view Punctuation = "!@#$%^&*()_-+=~`{}[]|\\<>,.;\"?'/:";
// The base letters of U+00C0 to U+017F, a blank where there is none.
constexpr std::string_view AccentedLetters =
    "AAAAAAACEEEEIIIIDNOOOOO OUUUUYTsaaaaaaaceeeeiiiidnooooo "
    "ouuuuytyAaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIi"
    "IiIiIiJjKkkLlLlLlLlLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";

constexpr int OrderOfOthers = 255;

constexpr std::array<unsigned char, 128> makeASCIIOrder()
{
    std::array<unsigned char, 128> order{};
    order.fill(OrderOfOthers);
    order[' '] = 1;
    for (int i = 0; i < 26; ++i)
        order[std::size_t('A' + i)] = order[std::size_t('a' + i)] = (unsigned char)(2 + i);
    for (std::size_t i = 0; i < Punctuation.size(); ++i)
        order[std::size_t(Punctuation[i])] = (unsigned char)(29 + i);
    for (int i = 0; i < 10; ++i)
        order[std::size_t('0' + i)] = (unsigned char)(61 + i);
    return order;
}
constexpr std::array<unsigned char, 128> asciiOrder = makeASCIIOrder();

int orderOf(char32_t c)
{
    if (c >= 0xC0 && c < 0xC0 + AccentedLetters.size())
        c = char32_t(AccentedLetters[c - 0xC0]) == ' ' ? c : char32_t(AccentedLetters[c - 0xC0]);
    return c < 128 ? asciiOrder[c] : OrderOfOthers;
}

int compareWithKeys(std::string_view a, std::string_view b)
{
    const std::string_view keyA = GetNameSortKey(a), keyB = GetNameSortKey(b);
    std::size_t inA = 0, inB = 0;
    while (inA < keyA.size() && inB < keyB.size()) {
        const int difference = orderOf(NextUTF8(keyA, inA)) - orderOf(NextUTF8(keyB, inB));
        if (difference != 0)
            return difference;
    }
    const int longer = int(inA < keyA.size()) - int(inB < keyB.size());
    return longer != 0 ? longer : a.compare(b);
}

std::string_view upTo(std::string_view text, std::string_view end)
{
    return text.substr(0, text.find(end));
}

bool hasJapaneseReading(std::string_view name)
{
    return name.size() > 3 && name.starts_with("+++") && (unsigned char)name[3] >= 128;
}

namespace ShiftJIS {

constexpr int SmallA = 0x8340;
constexpr int Ka = 0x834A;
constexpr int Po = 0x837C;
constexpr int ProlongedSound = 0x815B;

// The vowels of U+30A1 to U+30F6 in their order, which is also that of Shift-JIS but for a gap; "-" where a
// prolonged sound repeats the character itself.
constexpr std::string_view vowels =
    "AAIIUUEEOOAAIIUUEEOOAAIIUUEEOOAAIIUUUEEOOAIUEOAAAIIIUUUEEEOOOAI-UEOAAUUOOAIUEO-A--O-U--";

int vowelKatakana(char vowel)
{
    return SmallA + 1 + 2 * int(std::string_view("AIUEO").find(vowel));
}

std::string fromUTF8(std::string_view text)
{
    static const iconv_t converter = iconv_open("SHIFT_JIS", "UTF-8");
    std::string result(text.size() + 1, '\0');
    char* in = const_cast<char*>(text.data());
    char* out = result.data();
    std::size_t inLeft = text.size(), outLeft = result.size();
    if (converter == iconv_t(-1) || iconv(converter, &in, &inLeft, &out, &outLeft) == std::size_t(-1))
        return std::string(text);
    result.resize(result.size() - outLeft);
    return result;
}

bool isLeadByte(int byte)
{
    return (byte >= 0x81 && byte <= 0x9F) || (byte >= 0xE0 && byte <= 0xEF);
}

// The characters' codes and a closing 0, in the form in which they are compared.
std::vector<int> codesOf(std::string_view text)
{
    const std::string bytes = fromUTF8(text);
    std::vector<int> codes;
    codes.reserve(bytes.size() + 1);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        int code = (unsigned char)bytes[i];
        if (isLeadByte(code) && i + 1 < bytes.size())
            code = code << 8 | (unsigned char)bytes[++i];
        const int before = codes.empty() ? 0 : codes.back();
        const std::size_t katakana = std::size_t(before - SmallA);
        if (code == ProlongedSound && katakana < vowels.size())
            code = vowels[katakana] == '-' ? before : vowelKatakana(vowels[katakana]);
        codes.push_back(code);
    }
    // Letters and digits come behind all Japanese characters.
    for (int& code : codes)
        if (IsASCIILetter(code) || IsASCIIDigit(code))
            code += 0xFD00;
    codes.push_back(0);
    return codes;
}

}

}

std::string_view GetNameSortKey(std::string_view name)
{
    const auto isDecorated = [name](char first) {
        return name.size() > 1 && name[0] == first && IsASCIILetter(name[1]);
    };
    std::string_view key = name;
    const std::size_t bracket = name.find_first_not_of('\\');
    const bool isNamedCharacter =
        (bracket == 1 || bracket == 2 || bracket == 4) && name[bracket] == '[' && name.find(']') != name.npos;
    if (name.starts_with("+++"))
        key = upTo(name.substr(3), "+++");
    else if (isNamedCharacter)
        key = upTo(name.substr(bracket + 1), "]");
    else if (isDecorated('\\'))
        key = upTo(name.substr(1), " ");
    else if (isDecorated('$') || isDecorated('`'))
        key = name.substr(1);
    key.remove_prefix(std::min(key.find_first_not_of(' '), key.size()));
    return key;
}

int CompareIndexNames(const char* a, const char* b)
{
    const bool isJapaneseA = hasJapaneseReading(a), isJapaneseB = hasJapaneseReading(b);
    if (isJapaneseA && isJapaneseB)
        return CompareJapaneseNames(a, b);
    return isJapaneseA != isJapaneseB ? int(isJapaneseA) - int(isJapaneseB) : compareWithKeys(a, b);
}

int FoldKatakanaVoicing(int code)
{
    // How many forms stand side by side, each row with its voiced form last.
    constexpr std::string_view rows = "22222222222232211111"
                                      "33333";
    if (code < ShiftJIS::Ka || code > ShiftJIS::Po)
        return code;
    int last = ShiftJIS::Ka - 1;
    for (const char row : rows) {
        last += row - '0';
        if (code <= last)
            return last;
    }
    return code;
}

int CompareJapaneseNames(std::string_view a, std::string_view b)
{
    const std::vector<int> codesA = ShiftJIS::codesOf(a), codesB = ShiftJIS::codesOf(b);
    // Between colons the sounds decide first, then the exact forms, from the last one back.
    for (std::size_t start = 0;;) {
        std::size_t i = start;
        for (;; ++i) {
            const int difference = FoldKatakanaVoicing(codesA[i]) - FoldKatakanaVoicing(codesB[i]);
            if (difference != 0)
                return difference;
            if (codesA[i] == 0 || codesA[i] == ':')
                break;
        }
        for (std::size_t back = i + 1; back-- > start;)
            if (codesA[back] != codesB[back])
                return codesA[back] - codesB[back];
        if (codesA[i] == 0)
            return 0;
        start = i + 1;
    }
}
