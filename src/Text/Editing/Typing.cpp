#include "Text/Editing/Typing.h"

#include "Editing/SelectionStyles.h"
#include "Editing/Syntax/Abbreviations.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"
#include "Synaptor/LinkText.h"
#include "Text/Editing/TextSearch.h"

#include <algorithm>

namespace {

constexpr std::u16string_view AlwaysItalic = u"$$LuxuryYacht";

TextReader const* Reader = nullptr;

// Escapes are made of ASCII, and breaks and objects are no characters to read.
bool isWrittenByName(StyledText const& text, int position)
{
    constexpr Unicode lastPlain = 0xFE;
    const Unicode character = text.text()[std::size_t(position)];
    return character > lastPlain && character != AliasDelimiterCharacter && !text.objectAt(position) &&
           !IsBreak(text.roleAt(position));
}

// The new characters look like those that they replace.
void exchange(StyledText& text, TextSelection& selection, TextSpan span, std::u16string_view replacement)
{
    TextRun const& run = text.runs().at(span.start);
    text.replace(span.start, span.end, replacement, run);
    selection.textReplaced(span.start, span.end - span.start, int(replacement.size()));
}

bool showNames(StyledText& text, TextSelection& selection, int start, int end)
{
    bool isChanged = false;
    for (int place = end - 1; place >= start; --place) {
        if (!isWrittenByName(text, place))
            continue;
        exchange(text, selection, {place, place + 1}, EscapeOfCharacter(text.text()[std::size_t(place)]));
        isChanged = true;
    }
    return isChanged;
}

bool showCharacters(StyledText& text, TextSelection& selection, int start, int end)
{
    struct Escape
    {
        int place, removed;
    };
    std::vector<Escape> escapes;
    std::u16string resolved(text.text(start, end));
    ResolveNamedCharacterEscapes(resolved.data(), int(resolved.size()), true, [&](int place, int removed) {
        escapes.push_back({place, removed});
    });
    bool isChanged = false;
    for (auto const& [place, removed] : escapes) {
        const std::u16string_view character = std::u16string_view(resolved).substr(std::size_t(place), 1);
        // An operator would make a formula of the words behind it, once they are read from their file.
        if (IsLinearSyntaxCharacter(character.front())) {
            start += removed;
            continue;
        }
        exchange(text, selection, {start + place, start + place + removed + 1}, character);
        isChanged = true;
    }
    return isChanged;
}

// Only an object's own text knows what its expression looks like.
bool exchangeFor(StyledText& text, TextSelection& selection, TextSpan span, ExprObject const* replacement)
{
    if (replacement->isAtom()) {
        const std::u16string characters(ExprToUnicode(replacement).view());
        exchange(text, selection, span, characters);
        return true;
    }
    const std::optional<StyledText> read = Reader ? Reader->read(text, replacement) : std::nullopt;
    if (!read)
        return false;
    text.replace(span.start, span.end, *read);
    selection.textReplaced(span.start, span.end - span.start, read->length());
    return true;
}

CellStyle* styleAt(StyledText const& text, int position)
{
    return text.runs().at(std::max(position - 1, 0)).style;
}

bool expandShortName(StyledText& text, TextSelection& selection, TextSpan alias, std::u16string_view name)
{
    const std::optional<Unicode> character = LookupShortName(EncodeLinkText(name));
    if (!character)
        return false;
    const bool isByName = text.settings().specialCharacters == SpecialCharacters::ByName;
    exchange(text, selection, alias,
             isByName ? EscapeOfCharacter(*character) : std::u16string(1, *character));
    return true;
}

// The mark before the caret closes an alias, and the one before that opens it.
bool expandAlias(StyledText& text, TextSelection& selection)
{
    constexpr int longestAlias = 250;
    const int end = selection.start;
    if (end < 2 || text.text()[std::size_t(end - 1)] != AliasDelimiterCharacter)
        return false;
    const std::optional<TextSpan> mark =
        FindText(text, {std::max(end - longestAlias, 0), end - 1},
                 {std::u16string_view(&AliasDelimiterCharacter, 1), false, false});
    if (!mark)
        return false;
    const TextSpan alias = {mark->start, end};
    const std::u16string name(text.text(mark->end, end - 1));
    ExprObject const* const rule = FindAbbreviation(name, StyleOption::InputAliases, styleAt(text, end));
    return rule ? exchangeFor(text, selection, alias, rule) : expandShortName(text, selection, alias, name);
}

bool resolveEscapeBefore(StyledText& text, TextSelection& selection)
{
    const int longest = CharacterNames().lengthOfLongestName() + 3;
    const int start = std::max(selection.start - longest, 0);
    const std::size_t mark = text.text(start, selection.start).rfind(u'\\');
    return mark != std::u16string_view::npos &&
           ConvertEscapes(text, selection, start + int(mark), selection.start);
}

bool replaceFinishedWord(StyledText& text, TextSelection& selection)
{
    bool isReplaced = false;
    ForEachAbbreviation(StyleOption::InputAutoReplacements, styleAt(text, selection.start),
                        [&](std::string_view name, ExprObject const* replacement) {
                            const std::optional<TextSpan> word =
                                FindFinishedWord(text, selection.start, DecodeLinkText(name));
                            isReplaced = word && exchangeFor(text, selection, *word, replacement);
                            return isReplaced;
                        });
    return isReplaced;
}

bool makeItalic(StyledText& text, TextSelection const& selection, std::u16string_view word, bool ignoresCase)
{
    const std::optional<TextSpan> found = FindFinishedWord(text, selection.start, word, ignoresCase);
    if (!found)
        return false;
    text.changeFormat(found->start, found->end,
                      [](TextRun& run) { run.style = StyleWithItalicSlant(run.style); });
    return true;
}

bool makeItalicByStyle(StyledText& text, TextSelection const& selection)
{
    ExprObject const* const words =
        GetCellStyleExpr(styleAt(text, selection.start), StyleOption::AutoItalicWords);
    for (int i = 1; i <= words->length() && words->isList(); ++i)
        if (words->part(i)->isString() &&
            makeItalic(text, selection, LinkTextToUnicode(words->text(i)), false))
            return true;
    return false;
}

}

void SetTextReader(TextReader const* reader)
{
    Reader = reader;
}

bool ConvertEscapes(StyledText& text, TextSelection& selection, int start, int end)
{
    switch (text.settings().specialCharacters) {
    case SpecialCharacters::ByName:
        return showNames(text, selection, start, end);
    case SpecialCharacters::AsCharacters:
        return showCharacters(text, selection, start, end);
    case SpecialCharacters::AsWritten:
        return false;
    }
    return false;
}

bool ConvertTypedText(StyledText& text, TextSelection& selection)
{
    const SpecialCharacters mode = text.settings().specialCharacters;
    if (!selection.isCaret() || selection.start == 0)
        return false;
    if (expandAlias(text, selection))
        return true;
    if (mode == SpecialCharacters::AsWritten)
        return false;
    if (mode == SpecialCharacters::ByName)
        return ConvertEscapes(text, selection, selection.start - 1, selection.start);
    return resolveEscapeBefore(text, selection) || makeItalic(text, selection, AlwaysItalic, true) ||
           replaceFinishedWord(text, selection) || makeItalicByStyle(text, selection);
}
