#include "Boxes/SpelledBoxes.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Editing/Syntax/LinearSyntax.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <span>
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
    using Sign = std::pair<Unicode, Unicode>;
    constexpr Sign all[] = {{u'*', RawBox},       {u'(', RawOpen}, {u')', RawClose},
                            {u'!', RawInterpret}, {u'"', u'"'},    {u'\\', u'\\'}};
    const auto signs = std::span(all).first(place == SpelledIn::Quotes ? std::size(all) : 4);
    std::u16string raw;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const auto sign = text[at] == u'\\' && at + 1 < text.size()
                              ? std::ranges::find(signs, text[at + 1], &Sign::first)
                              : signs.end();
        raw += sign == signs.end() ? text[at] : sign->second;
        at += sign != signs.end();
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
