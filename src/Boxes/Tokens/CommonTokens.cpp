#include "Boxes/Tokens/CommonTokens.h"

#include "Boxes/Tokens/BasicBox.h"

namespace {

BoxSlot makeToken(Unicode character, LexicalClass const* lexicalClass)
{
    return std::make_unique<BasicBox>(std::u16string_view(&character, 1), lexicalClass);
}

}

BoxSlot MakeEmptyOperand()
{
    return makeToken(EmptyOperandCharacter, ImplicitOperandLexicalClass);
}

BoxSlot MakeImplicitTimes()
{
    return makeToken(ImplicitTimesCharacter, ImplicitTimesLexicalClass);
}

BoxSlot MakeScriptBase()
{
    return makeToken(ScriptBaseCharacter, ScriptBaseLexicalClass);
}

BoxSlot MakeSpaceToken()
{
    return makeToken(u' ', InvisibleWhitespaceLexicalClass);
}

BoxSlot MakePlaceholderToken(bool takesSelection)
{
    return makeToken(takesSelection ? SelectedPlaceholderCharacter : PlaceholderCharacter,
                     PlaceholderLexicalClass);
}
