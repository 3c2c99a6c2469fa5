#include "Text/TextCharacters.h"

#include "Expressions/LexicalClass.h"
#include "Resources/CharacterSyntax.h"

bool IsBlankCharacter(Unicode character)
{
    switch (character) {
    case ' ':
    case '\t':
    case '\n':
    case '\r':
    case 0x00A0:
    case LineSeparator:
    case ParagraphSeparator:
        return true;
    default:
        break;
    }
    if (character < 256)
        return false;
    LexicalClass const* const known = LexicalClassFor(character);
    return known && known->type() == WhitespaceToken;
}
