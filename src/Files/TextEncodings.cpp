#include "Files/TextEncodings.h"

#include "Cells/Cell.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Expressions/ExprObject.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/UTF8.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

ExprObject const* valueOfRule(ExprObject const* rules, std::string_view name)
{
    for (int i = 1; rules && rules->isList() && i <= rules->length(); ++i)
        if (ExprObject const* const rule = rules->part(i);
            rule->isRule() && rule->text(1) && rule->text(1) == name)
            return rule->part(2);
    return nullptr;
}

ExprObject const* setting(StyleOption settings, std::string_view kind, std::string_view name)
{
    return valueOfRule(valueOfRule(GetCellStyleExpr(GetGlobalCellStyle(), settings), kind), name);
}

// Western languages have few letters beyond ASCII, and these stand alone, or two in a word of others.
bool looksWestern(std::string_view text)
{
    const auto isHigh = [&](std::size_t i) { return i < text.size() && std::uint8_t(text[i]) >= 0x80; };
    const auto isSmall = [&](std::size_t i) { return i < text.size() && text[i] >= 'a' && text[i] <= 'z'; };
    std::size_t high = 0, inRow = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        high += isHigh(i);
        inRow += isHigh(i) && isHigh(i - 1) && !isSmall(i - 2);
    }
    return inRow <= high / 4;
}

// Only the Macintosh of old ended lines like this.
char const* westernEncoding(LineEnd end)
{
    return end == LineEnd::CR ? "MacintoshRoman" : "WindowsANSI";
}

enum class Letter
{
    None,
    Small,
    Capital,
    Japanese, // has no case
    Latin,
    Foreign
};

Letter letterOf(char16_t c)
{
    const auto isWithin = [c](char16_t first, char16_t last) { return c >= first && c <= last; };
    if (c < 0x80)
        return isWithin('a', 'z') || isWithin('A', 'Z') ? Letter::Latin : Letter::None;
    if (isWithin(0x0430, 0x045F) || isWithin(0x03AC, 0x03CE))
        return Letter::Small;
    if (isWithin(0x0400, 0x042F) || isWithin(0x0386, 0x03AB))
        return Letter::Capital;
    return isWithin(0x3000, 0x30FF) || isWithin(0x4E00, 0x9FFF) ? Letter::Japanese : Letter::Foreign;
}

// How much it looks like writing: in words, capitals stand first or alone, and no Latin letters.
int likeness(std::u16string_view characters)
{
    const auto hasCase = [](Letter letter) { return letter == Letter::Small || letter == Letter::Capital; };
    int score = 0;
    Letter before = Letter::None;
    for (const char16_t c : characters) {
        const Letter letter = letterOf(c);
        const bool isMixed =
            (letter == Letter::Latin && hasCase(before)) || (before == Letter::Latin && hasCase(letter));
        if (isMixed || letter == Letter::Foreign || (letter == Letter::Capital && before == Letter::Small))
            score -= 2;
        else if (letter != Letter::None && letter != Letter::Latin)
            score += letter == before || before == Letter::Capital || letter == Letter::Japanese;
        before = letter;
    }
    return score;
}

// Of the encodings in which whole words lie beyond ASCII.
char const* likeliestEncoding(std::string_view text)
{
    constexpr std::size_t mostRead = 1 << 16;
    text = text.substr(0, mostRead);
    char const* likeliest = "";
    int best = 2; // fewer letters tell nothing
    for (char const* const name :
         {"WindowsCyrillic", "KOI8-R", "ISO8859-5", "MacintoshCyrillic", "WindowsGreek", "ShiftJIS", "EUC"})
        if (const int score = likeness(FontEncoding::named(name).decodeText(text)); score > best) {
            best = score;
            likeliest = name;
        }
    return likeliest;
}

// The name of a character that a file cannot hold.
void appendName(std::string& text, char16_t c)
{
    constexpr char digits[] = "0123456789abcdef";
    if (const std::string_view name = CharacterNames()[c].name; !name.empty())
        text.append("\\[").append(name).append("]");
    else
        text += {'\\', ':', digits[c >> 12], digits[c >> 8 & 15], digits[c >> 4 & 15], digits[c & 15]};
}

}

std::u16string DecodeFileText(std::string_view text, LineEnd end, char const*& encoding)
{
    ExprObject const* const chosen = ImportSetting("Text", "CharacterEncoding");
    const auto isExplainedBy = [&](char const* name, std::u16string& characters) {
        FontEncoding const& candidate = FontEncoding::named(name);
        characters = candidate.decodeText(text);
        return candidate.encode(characters) == text;
    };
    std::u16string characters;
    for (char const* const name : {"UTF8", chosen && chosen->text() ? chosen->text() : ""})
        if (*name && isExplainedBy(name, characters)) {
            encoding = InternText(name);
            return characters;
        }
    encoding = looksWestern(text) ? westernEncoding(end) : likeliestEncoding(text);
    if (*encoding && isExplainedBy(encoding, characters))
        return characters;
    encoding = "";
    return CharactersInEncoding(text, encoding);
}

std::u16string CharactersInEncoding(std::string_view text, char const* encoding)
{
    if (*encoding)
        return FontEncoding::named(encoding).decodeText(text);
    std::u16string characters;
    for (const char c : text)
        characters += char16_t(std::uint8_t(c));
    return characters;
}

std::string EncodeFileText(std::u16string_view text, char const*& encoding)
{
    if (!*encoding) {
        std::string bytes;
        for (std::size_t i = 0; i < text.size();) {
            std::size_t end = i;
            while (end < text.size() && text[end] > 0xFF)
                ++end;
            bytes += ToUTF8(text.substr(i, end - i));
            for (i = end; i < text.size() && text[i] <= 0xFF; ++i)
                bytes += char(text[i]);
        }
        return bytes;
    }
    FontEncoding const& known = FontEncoding::named(encoding);
    if (std::ranges::any_of(text, [&](char16_t c) { return known.codeOf(c) < 0; }))
        encoding = "UTF8";
    return FontEncoding::named(encoding).encode(text);
}

std::string SpelledInEncoding(std::u16string_view characters, char const* name)
{
    FontEncoding const& encoding = FontEncoding::named(*name ? name : "ISOLatin1");
    const auto isPrivate = [](char16_t c) { return c >= 0xE000 && c <= 0xF8FF; };
    // Carriage returns and zeros in the pictures of a program would end its lines, or be no text.
    const auto isPlain = [](char16_t c) { return c >= ' ' || c == '\t' || c == '\n' || c == '\f'; };
    const auto isWritten = [&](char16_t c) {
        return c < 0x80 ? isPlain(c) : encoding.codeOf(c) >= 0 && !isPrivate(c);
    };
    std::string bytes;
    while (!characters.empty()) {
        const auto length = std::size_t(std::ranges::find_if_not(characters, isWritten) - characters.begin());
        bytes += encoding.encode(characters.substr(0, length));
        if (length < characters.size())
            appendName(bytes, characters[length]);
        characters.remove_prefix(std::min(length + 1, characters.size()));
    }
    return bytes;
}

std::u16string ExportedText(std::u16string text, Cell const& cell)
{
    ExprObject const* const ofUser =
        GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::ExportAutoReplacements);
    ExprObject const* rules = GetCellStyleExpr(cell.style(), StyleOption::ExportAutoReplacements);
    // Strangers could have other words copied than those that show. Who they are only the disk knows, which
    // takes longer than all the rest.
    if (rules != ofUser && IsFromElsewhere(cell.notebook()))
        rules = ofUser;
    if (!rules || !rules->isList() || rules->length() == 0)
        return text;
    String replaced(text);
    for (int i = 1; i <= rules->length(); ++i)
        if (ExprObject const* const rule = rules->part(i);
            rule->isRule() && rule->text(1) && *rule->text(1) && rule->text(2))
            replaced.replaceAll(String(rule->text(1)), String(rule->text(2)));
    return std::u16string(replaced.view());
}

ExprObject const* ImportSetting(std::string_view kind, std::string_view name)
{
    return setting(StyleOption::ConversionOptionsImportOptions, kind, name);
}

ExprObject const* ExportSetting(std::string_view kind, std::string_view name)
{
    return setting(StyleOption::ConversionOptionsExportOptions, kind, name);
}
