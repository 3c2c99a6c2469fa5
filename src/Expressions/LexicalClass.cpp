#include "Expressions/LexicalClass.h"

#include "Expressions/Text/OperatorTables.h"

#include <algorithm>
#include <unordered_map>

LexicalClass const NoLexicalClass{};

namespace {

using ClosingClasses = std::unordered_map<LexicalClass const*, LexicalClass const*>;

ClosingClasses& closingClasses()
{
    static ClosingClasses table = {
        {CallParenLexicalClass, CloseParenLexicalClass},
        {OpenParenLexicalClass, CloseParenLexicalClass},
        {CallBracketLexicalClass, CloseBracketLexicalClass},
        {OpenBracketLexicalClass, CloseBracketLexicalClass},
        {UnlistedNameLexicalClass, CloseBracketLexicalClass},
        {LineStartLexicalClass, LineEndLexicalClass},
        {CommentOpenLexicalClass, CommentCloseLexicalClass},
        {OpenBraceLexicalClass, CloseBraceLexicalClass},
        {PartOpenLexicalClass, PartCloseLexicalClass},
        {RawOpenLexicalClass, RawCloseLexicalClass},
        {BoxOpenLexicalClass, BoxCloseLexicalClass},
        {AliasDelimiterLexicalClass, AliasDelimiterLexicalClass},
        {MatchfixBarLexicalClass, MatchfixBarLexicalClass},
        {MatchfixNormLexicalClass, MatchfixNormLexicalClass},
    };
    return table;
}

}

LexicalClass const* BuiltinLexicalClass(Unicode character)
{
    const auto found =
        std::ranges::lower_bound(LexicalCharacterTable, character, {}, &LexicalCharacter::character);
    return found != LexicalCharacterTable.end() && found->character == character ? found->info : nullptr;
}

std::span<OperatorToken const> OperatorTokens()
{
    return OperatorTokenTable;
}

OperatorToken const* FindOperatorToken(std::string_view text)
{
    // They are in order, so those that begin the text narrow the range character by character.
    constexpr std::size_t longestToken = 3;
    OperatorToken const* found = nullptr;
    auto first = OperatorTokenTable.begin(), last = OperatorTokenTable.end();
    for (std::size_t i = 0; i < std::min(text.size(), longestToken) && first != last; ++i) {
        const auto at = [i](OperatorToken const& token) {
            return i < token.text.size() ? int(static_cast<unsigned char>(token.text[i])) : -1;
        };
        const int wanted = static_cast<unsigned char>(text[i]);
        first =
            std::lower_bound(first, last, wanted, [&](auto const& token, int c) { return at(token) < c; });
        last = std::upper_bound(first, last, wanted, [&](int c, auto const& token) { return c < at(token); });
        if (first != last && first->text.size() == i + 1)
            found = &*first;
    }
    return found;
}

LexicalClass const* ClosingLexicalClass(LexicalClass const* open)
{
    const auto found = closingClasses().find(open);
    return found == closingClasses().end() ? nullptr : found->second;
}

void AddClosingLexicalClass(LexicalClass const* open, LexicalClass const* close)
{
    closingClasses()[open] = close;
}
