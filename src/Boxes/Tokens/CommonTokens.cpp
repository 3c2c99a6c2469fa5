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
    return makeToken(EmptyOperandCharacter, ImplicitOperandLexInfo);
}

BoxSlot MakeImplicitTimes()
{
    return makeToken(ImplicitTimesCharacter, ImplicitTimesLexInfo);
}

BoxSlot MakeScriptBase()
{
    return makeToken(ScriptBaseCharacter, ScriptBaseLexInfo);
}

BoxSlot MakeSpaceToken()
{
    return makeToken(u' ', InvisibleWhitespaceLexInfo);
}

BoxSlot MakePlaceholderToken(bool takesSelection)
{
    return makeToken(takesSelection ? SelectedPlaceholderCharacter : PlaceholderCharacter,
                     PlaceholderLexInfo);
}
