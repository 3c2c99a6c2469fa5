#include "Boxes/SpelledBoxes.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Editing/Syntax/LinearSyntax.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <string>

namespace {

enum class SpelledIn
{
    Text,
    Quotes // which have a backslash before those inside
};

// Linear syntax as typed text has it, and as strings of formulas do.
std::u16string withRawBoxes(std::u16string_view text, SpelledIn place)
{
    constexpr std::pair<Unicode, Unicode> signs[] = {
        {u'*', RawBox}, {u'(', RawOpen}, {u')', RawClose}, {u'!', RawInterpret}};
    std::u16string raw;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const Unicode next = text[at] == u'\\' && at + 1 < text.size() ? text[at + 1] : u'\0';
        auto const* const sign = std::ranges::find(signs, next, &std::pair<Unicode, Unicode>::first);
        const bool isEscaped = place == SpelledIn::Quotes && (next == u'"' || next == u'\\');
        const Unicode meant = sign != std::end(signs) ? sign->second : isEscaped ? next : u'\0';
        raw += meant ? meant : text[at];
        at += meant != 0;
    }
    return raw;
}

bool areBoxes(BoxTest test, std::u16string const& raw)
{
    for (std::size_t at = raw.find(RawBox); at != raw.npos; at = raw.find(RawBox, at)) {
        int consumed = 0;
        const BoxSlot box = ParseBoxExpressionText(std::u16string_view(raw).substr(++at), consumed);
        const ExprRef written = box ? ExpressionFromBox(*box) : nullptr;
        if (box && (!written || !test(*written)))
            return false;
        at += std::size_t(consumed);
    }
    return true;
}

}

bool AreSpelledBoxes(BoxTest test, ExprObject const& string)
{
    if (std::string_view(string.text()).find('\\') == std::string_view::npos)
        return true;
    const std::u16string text = DecodeLinkText(string.text());
    if (text.find(RawBox) == text.npos && text.find(u'\\') == text.npos)
        return true;
    const auto isPassed = [test](std::u16string const& characters) {
        return areBoxes(test, withRawBoxes(characters, SpelledIn::Text)) &&
               areBoxes(test, withRawBoxes(characters, SpelledIn::Quotes));
    };
    return isPassed(text) && isPassed(WithResolvedCharacterEscapes(text));
}
