#include "Layout/Grids/TableWords.h"

#include "Boxes/BoxQueries.h"
#include "Expressions/FunctionWords.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <string>

namespace {

void appendText(Box const& box, std::u16string& text)
{
    if (box.childCount() == 0)
        text += box.characters();
    for (int i = 0; i < box.childCount(); ++i)
        appendText(*box.child(i), text);
}

// Latin, Greek, Cyrillic and what follows.
bool isLetter(char16_t character)
{
    constexpr char16_t first = u'À', behind = u'\u2000';
    return IsASCIILetter(character) ||
           (character >= first && character < behind && character != u'×' && character != u'÷');
}

bool isDecimalComma(std::u16string_view text, std::size_t at)
{
    return text[at] == u',' && at > 0 && at + 1 < text.size() && IsASCIIDigit(text[at - 1]) &&
           IsASCIIDigit(text[at + 1]);
}

// Behind it stands what it is applied to: sin x, but t in min.
bool isFunction(std::u16string_view word, std::u16string_view behind)
{
    return IsFunctionWithArgument(word) ||
           (IsFunctionWord(word) &&
            std::ranges::any_of(behind, [](char16_t each) { return isLetter(each) || IsASCIIDigit(each); }));
}

bool isBlank(char16_t character)
{
    return character == u' ' || IsSpaceVariant(character) || character == ImplicitTimesCharacter;
}

// As in 12 400, which is no product in a text.
bool isBlankInNumber(std::u16string_view text, std::size_t at)
{
    return isBlank(text[at]) && at > 0 && at + 1 < text.size() && IsASCIIDigit(text[at - 1]) &&
           IsASCIIDigit(text[at + 1]);
}

// As in P-17/a, which is no difference; N-1 and T-273.15 are.
bool isHyphenInCode(std::u16string_view text, std::size_t at)
{
    if (text[at] != u'-' || at == 0 || !IsASCIIUpperCase(text[at - 1]))
        return false;
    const auto behind = text.substr(at + 1);
    const auto digits = std::size_t(std::ranges::find_if_not(behind, IsASCIIDigit) - behind.begin());
    return digits > 1 && !behind.substr(digits).starts_with(u'.');
}

// As in M6 x 20.
bool isTimesInSize(std::u16string_view text, std::size_t at)
{
    return text[at] == u'x' && at > 1 && at + 2 < text.size() && isBlank(text[at - 1]) &&
           IsASCIIDigit(text[at - 2]) && isBlank(text[at + 1]) && IsASCIIDigit(text[at + 2]);
}

// No more than words, numbers and the marks between them.
bool readsAsWords(std::u16string_view text)
{
    constexpr std::u16string_view marks = u",.;:%°()-/’'!?&", currencies = u"€$£¥", marksInFront = u"+±≈~<>";
    bool hasWord = false, hasDecimalComma = false, hasBlankInNumber = false;
    for (std::size_t at = 0; at < text.size();) {
        const auto rest = text.substr(at);
        const auto length = std::size_t(std::ranges::find_if_not(rest, isLetter) - rest.begin());
        const bool isCurrency = currencies.find(text[at]) != currencies.npos;
        const bool isMark = isCurrency || isBlank(text[at]) || marks.find(text[at]) != marks.npos ||
                            (at == 0 && marksInFront.find(text[at]) != marksInFront.npos);
        const bool isOther = length == 0 && !IsASCIIDigit(text[at]) && !isMark;
        if (isOther || isFunction(rest.substr(0, length), rest.substr(length)))
            return false;
        hasWord = hasWord || isCurrency || length > 1 || isHyphenInCode(text, at) || isTimesInSize(text, at);
        hasDecimalComma = hasDecimalComma || isDecimalComma(text, at);
        hasBlankInNumber = hasBlankInNumber || isBlankInNumber(text, at);
        at += std::max<std::size_t>(length, 1);
    }
    // f(1,2) has two arguments.
    return hasWord || ((hasDecimalComma || hasBlankInNumber) && text.find(u'(') == text.npos);
}

}

CellStyle* StyleInTable(CellStyle* style, Box const& item)
{
    using enum StyleOption;
    std::u16string text;
    if (IsPlainTextBox(item, false))
        appendText(item, text);
    if (!readsAsWords(text))
        return style;
    CellStyle* const unspaced = SetCellStyleBool(style, AutoSpacing, false);
    // "l'an" has no product behind the apostrophe.
    return SetCellStyleBool(SetCellStyleBool(unspaced, ZeroWidthTimes, true), SingleLetterItalics, false);
}

bool IsStyleOfWords(CellStyle const* style)
{
    using enum StyleOption;
    return !GetCellStyleBool(style, AutoSpacing) && !GetCellStyleBool(style, SingleLetterItalics);
}
