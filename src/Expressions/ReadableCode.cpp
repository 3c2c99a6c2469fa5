#include "Expressions/ReadableCode.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <cstdio>
#include <vector>

namespace {

constexpr int LongestRun = 12, ShownOfRun = 4;
constexpr std::size_t LongestWord = 400, ShownOfWord = 100;
constexpr std::size_t LongestLine = 200;

std::string mark(std::size_t count, char const* what)
{
    return "\u2026" + std::to_string(count) + " more " + what + "\u2026";
}

bool isNumeric(ExprObject const& part)
{
    if (part.isNumber() || part.isPackedArray())
        return true;
    if (!part.isList() || part.length() == 0)
        return false;
    for (int i = 1; i <= part.length(); ++i)
        if (!isNumeric(*part.part(i)))
            return false;
    return true;
}

ExprRef shortened(ExprObject const& code);

// What data is written with. Code that does anything needs other characters, too.
bool isOfData(char16_t character)
{
    return (character >= u'0' && character <= u'9') || (character >= u'A' && character <= u'Z') ||
           (character >= u'a' && character <= u'z') || character == u'+' || character == u'/';
}

ExprRef shortenedString(ExprObject const& string)
{
    const std::string_view written = string.text();
    if (written.size() <= LongestWord)
        return &string;
    const std::u16string text = DecodeLinkText(written);
    std::u16string shown;
    for (auto word = text.begin(); word != text.end();) {
        const auto end = std::find_if_not(word, text.end(), isOfData);
        const std::size_t length = std::size_t(end - word);
        const std::size_t left = length > LongestWord ? length - ShownOfWord : 0;
        shown.append(word, end - std::ptrdiff_t(left));
        if (left > 0)
            shown += FromUTF8(mark(left, "characters"));
        word = std::find_if(end, text.end(), isOfData);
        shown.append(end, word);
    }
    return MakeStringExprFromUnicode(shown);
}

ExprRef shortenedCall(ExprObject const& call)
{
    std::vector<ExprRef> parts;
    for (int i = 1; i <= call.length();) {
        int end = call.isPackedArray() ? call.length() + 1 : i;
        while (end <= call.length() && isNumeric(*call.part(end)))
            ++end;
        const bool isLong = end - i > LongestRun;
        const int shown = isLong ? i + ShownOfRun : std::max(end, i + 1);
        for (; i < shown; ++i)
            parts.push_back(shortened(*call.part(i)));
        if (isLong)
            parts.push_back(MakeSymbolExpr(EncodeLinkText(FromUTF8(mark(std::size_t(end - i), "numbers")))));
        i = std::max(i, end);
    }
    return MakeFunctionExpr(shortened(*call.head()), std::span(parts));
}

ExprRef shortened(ExprObject const& code)
{
    if (code.isString())
        return shortenedString(code);
    return code.isAtom() || code.isSparseArray() ? ExprRef(&code) : shortenedCall(code);
}

// Cut between two arguments, where one comes. Nobody turns a hundred empty pages, so no line is empty.
std::u16string inLines(std::u16string_view text)
{
    std::u16string lines;
    std::size_t start = 0;
    for (const char16_t character : text) {
        lines += character;
        const std::size_t length = lines.size() - start;
        if (character != u'\n' && (length <= LongestLine || character != u',') && length <= 2 * LongestLine)
            continue;
        if (lines.find_first_not_of(u" \t\n", start) == lines.npos)
            lines.resize(start);
        else if (character != u'\n')
            lines += u'\n';
        start = lines.size();
    }
    return lines;
}

std::u16string withSignsForHidden(std::u16string_view text, std::u16string_view shown)
{
    std::u16string signs;
    for (const char16_t character : text) {
        const bool isHidden = (character < u' ' && shown.find(character) == shown.npos) ||
                              (character >= 0x007F && character <= 0x009F) || character == 0x00AD ||
                              character == 0x061C || character == 0x180E ||
                              (character >= 0x200B && character <= 0x200F) ||
                              (character >= 0x2028 && character <= 0x202E) ||
                              (character >= 0x2060 && character <= 0x206F) || character == 0xFEFF;
        // Other programs' fonts have no looks for them.
        const bool isPrivate = character >= 0xE000 && character <= 0xF8FF;
        if (!isHidden) {
            signs += isPrivate ? EscapeOfCharacter(character) : std::u16string(1, character);
            continue;
        }
        char sign[16];
        std::snprintf(sign, sizeof sign, "\\:%04x", unsigned(character));
        signs += FromUTF8(sign);
    }
    return signs;
}

}

std::u16string ReadableCode(ExprObject const& code)
{
    return inLines(withSignsForHidden(String(ExprToString(shortened(code).get())).view(), u"\n\t"));
}

std::u16string ReadableInput(std::u16string_view text)
{
    return inLines(withSignsForHidden(text, u"\n\t"));
}

std::u16string ReadableName(std::u16string_view name)
{
    return withSignsForHidden(name, {});
}
