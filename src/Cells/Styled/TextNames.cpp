#include "Cells/Styled/TextNames.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Text/StyledText.h"

#include <algorithm>

namespace {

// Behind an alias that nobody knows its marks stay in the text: those count in pairs. No name has formulas.
std::size_t openAliasIn(std::u16string_view paragraph)
{
    const std::size_t start = paragraph.rfind(AliasDelimiterCharacter) + 1;
    const bool isOpen = std::ranges::count(paragraph, AliasDelimiterCharacter) % 2 == 1;
    return isOpen && paragraph.find(ObjectCharacter, start) == paragraph.npos ? start : paragraph.npos;
}

std::size_t openCharacterNameIn(std::u16string_view paragraph)
{
    const std::size_t sign = paragraph.rfind(u"\\[");
    return sign != paragraph.npos && paragraph.find(u']', sign) == paragraph.npos ? sign + 2 : paragraph.npos;
}

std::size_t fileNameIn(std::u16string_view text)
{
    const bool isFile = text.starts_with(u"<<") || text.starts_with(u">>");
    return isFile ? text.find_first_not_of(u' ', 2) : text.npos;
}

}

CompletionContext FindOpenName(StyledText const& text, int caret)
{
    const int start = StepFrom(text, caret, {TextUnit::ParagraphEdge, false});
    const std::u16string_view paragraph = text.text(start, caret);
    const auto from = [&](CompletionKind kind, std::size_t place) {
        return CompletionContext{kind, {start + int(place), int(paragraph.size() - place)}};
    };
    if (const std::size_t name = openCharacterNameIn(paragraph); name < paragraph.size())
        return from(CompletionKind::NamedCharacter, name);
    if (const std::size_t alias = openAliasIn(paragraph); alias < paragraph.size())
        return from(CompletionKind::Alias, alias);
    if (const std::size_t file = fileNameIn(paragraph); start == 0 && file < paragraph.size())
        return from(CompletionKind::FileName, file);
    return {};
}

TextSpan NameAround(StyledText const& text, int caret, bool isWhole, bool hasUnderscores)
{
    const std::u16string_view characters = text.text();
    const auto at = [&](int place) {
        return place >= 0 && place < text.length() ? characters[std::size_t(place)] : u'\0';
    };
    const auto isInName = [&](int place) {
        return at(place) != 0 && at(place) != ObjectCharacter &&
               (!IsNameDelimiter(at(place), at(place - 1), at(place + 1)) ||
                (hasUnderscores && at(place) == u'_'));
    };
    TextSpan name = {caret, caret};
    while (isInName(name.start - 1))
        --name.start;
    while (isWhole && name.start < caret && isInName(name.end))
        ++name.end;
    return name;
}
