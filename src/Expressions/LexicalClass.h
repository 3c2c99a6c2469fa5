// Lexical classes: how a token takes part in syntax. One table, resources/operators.tsv, serves the reader
// and the writer of expression text, typed input, and the kernel that comes with the program.
//
// A class is always referred to by its address, and compared by it. Those that code names have constants
// (SymbolLexicalClass, CommaLexicalClass …, from the table's column "constant"); those of most characters
// come from the character resource at start-up.
#pragma once

#include "Foundation/Types.h"

#include <cstdint>
#include <span>
#include <string_view>

class Box;
enum class Symbol : short;

// Behind a token of the types up to InfixClosingToken, or MatchfixToken, an operand is expected.
enum LexicalType : std::uint8_t
{
    PrefixToken,
    OpeningToken,
    InfixToken,
    CallOpeningToken,  // an opening bracket behind an operand: that of a call
    InfixClosingToken, // closes and separates
    PostfixToken,
    ClosingToken,
    MatchfixToken, // opens and closes with the same character
    OperandToken,
    WhitespaceToken,
    ScriptBaseToken // the empty base of a script
};

enum class LexicalGroup : std::uint8_t
{
    Left,
    Right,
    None,
    ChainsWithSet
};

// How the token behind this one is scanned.
enum class LexicalScan : std::uint8_t
{
    Token,
    FileName,
    RestOfLine,
    AliasText
};

struct LexicalClass
{
    LexicalType lexicalType = PrefixToken;
    LexicalGroup group = LexicalGroup::None;
    std::int16_t precedence = 0; // larger binds tighter
    // In the units of box layout.
    std::int8_t leftSpace = 0;
    std::int8_t rightSpace = 0;
    bool breakBefore = false;
    bool breakAfter = false;
    LexicalScan scanMode = LexicalScan::Token;
    std::uint8_t boxConstruct = 0; // 1 to 12 for the operators of linear syntax
    bool implicit = false;         // put in by the system
    bool placeholder = false;
    bool marked = false; // a large operator
    // The other class of the same token: its prefix form, say, or its postfix form.
    LexicalClass const* next = nullptr;
    // Set for a pattern operator, which has no spacing: the box from which the parser builds its result.
    Box* pattern = nullptr;

    constexpr LexicalType type() const { return lexicalType; }
    constexpr bool hasSpacing() const { return pattern == nullptr; }
    constexpr bool opens() const { return lexicalType == OpeningToken || lexicalType == CallOpeningToken; }
    constexpr bool expectsOperandAfter() const
    {
        return lexicalType <= InfixClosingToken || lexicalType == MatchfixToken;
    }
};

#include "Expressions/LexicalClassNames.h"

// What a scanner answers when it needs more characters; never a class.
extern LexicalClass const NoLexicalClass;
inline constexpr LexicalClass const* UndefinedLexicalClass = &NoLexicalClass;

// The class of a character that the lexer itself defines; null for all others.
LexicalClass const* BuiltinLexicalClass(Unicode character);
// Such as π, ∞ and ½, each of which is a name by itself, whatever stands beside it.
inline bool IsWholeName(Unicode character)
{
    return character > 0x7F && BuiltinLexicalClass(character) == SymbolLexicalClass;
}

// An operator or bracket as it is spelled in text.
struct OperatorToken
{
    std::string_view text;
    LexicalClass const* before; // where an operand is expected; null when the token cannot stand there
    LexicalClass const* after;  // behind an operand
    // What expressions make of each form; NoHead for most.
    Symbol headBefore;
    Symbol headAfter;
};
inline constexpr Symbol NoHead = Symbol(-1);

// In the order of their texts, byte by byte.
std::span<OperatorToken const> OperatorTokens();
// The longest token that begins the text; null when none does.
OperatorToken const* FindOperatorToken(std::string_view text);

// The closing class of an opening one, null when it has none. Brackets of the character resource are added as
// they are loaded.
LexicalClass const* ClosingLexicalClass(LexicalClass const* open);
void AddClosingLexicalClass(LexicalClass const* open, LexicalClass const* close);
