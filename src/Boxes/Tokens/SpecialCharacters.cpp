#include "Boxes/Tokens/SpecialCharacters.h"

#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/Selection.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

namespace {

Decision shownCharacters(CellStyle const* style)
{
    return GetCellStyleKeyword<Decision>(style, StyleOption::ShowSpecialCharacters);
}

// What has no looks of its own needs no name.
bool isShownAsSuch(Unicode c)
{
    if (c < 128)
        return IsASCIIPrintable(c) || IsASCIISpace(c);
    return c == ZeroWidthTimesCharacter || c == TypedSpaceCharacter || c == ImplicitTimesCharacter ||
           c == ImplicitTimesCharacter - 1 || c == EmptyOperandCharacter || c == SpaceTimesCharacter ||
           c == InvisibleQuoteCharacter;
}

}

bool ShowsSpecialCharactersAnew(CellStyle const* before, CellStyle const* now)
{
    return shownCharacters(now) != (before ? shownCharacters(before) : Decision::Automatic);
}

BoxSlot ConvertSpecialCharacters(Box const& token, CellStyle const* style, int position, FormatPass& info)
{
    const std::u16string_view characters = token.characters();
    const auto moveSelection = [&](int place, int change) {
        if (info.selection)
            info.selection->segments.moveBehind(position + place, change);
    };
    std::u16string text;
    if (shownCharacters(style) == Decision::False) {
        for (const Unicode c : characters) {
            const std::size_t before = text.size();
            if (isShownAsSuch(c))
                text += c;
            else
                text += EscapeOfCharacter(c);
            if (text.size() > before + 1)
                moveSelection(int(before), int(text.size() - before) - 1);
        }
    } else if (characters.find(u'\\') != characters.npos) {
        text = characters;
        const auto onReplaced = [&](int place, int removed) { moveSelection(place, -removed); };
        text.resize(
            std::size_t(ResolveNamedCharacterEscapes(text.data(), int(text.size()), true, onReplaced)));
    }
    const bool isSame = text.empty() || text.size() == characters.size();
    return isSame ? nullptr : BasicBox::create(text, token.getLexicalClass());
}
