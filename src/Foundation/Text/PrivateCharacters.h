// The characters of the private area that mean something to the program itself.
#pragma once

#include "Foundation/Types.h"

#include <string_view>

// What the parser and the layout put into formulas.
inline constexpr Unicode EmptyOperandCharacter = 0xF3AE;  // for an operand that is missing
inline constexpr Unicode ImplicitTimesCharacter = 0xF3AD; // between operands side by side
inline constexpr Unicode ScriptBaseCharacter = 0xF3AF;    // the base of a script that has none
inline constexpr Unicode TypedSpaceCharacter = 0xF39F;
inline constexpr Unicode ZeroWidthTimesCharacter = 0xF35F;
inline constexpr Unicode SpaceTimesCharacter = 0xF3B0; // a space that is shown as a multiplication sign
inline constexpr Unicode ContinuationCharacter = 0xF3B1;
inline constexpr Unicode IndentingNewlineCharacter = 0xF3A3;
inline constexpr Unicode StructureCharacter = 0xF3A1; // for structure, in the text of a tree

// What is typed.
inline constexpr Unicode PlaceholderCharacter = 0xF528;         // a square to be filled
inline constexpr Unicode SelectedPlaceholderCharacter = 0xF527; // the one that takes the selection
inline constexpr Unicode AliasDelimiterCharacter = 0xF764;
inline constexpr Unicode InvisibleQuoteCharacter = 0xF3B5;

// The operators of linear syntax, each a backslash and a character in text.
inline constexpr Unicode RawClose = 0xF7C0;       // \)
inline constexpr Unicode RawInterpret = 0xF7C1;   // \!
inline constexpr Unicode RawRadical = 0xF7C2;     // \@
inline constexpr Unicode RawHash = 0xF7C3;        // \#
inline constexpr Unicode RawOtherscript = 0xF7C5; // \%
inline constexpr Unicode RawSuperscript = 0xF7C6; // \^
inline constexpr Unicode RawOverscript = 0xF7C7;  // \&
inline constexpr Unicode RawBox = 0xF7C8;         // \*
inline constexpr Unicode RawOpen = 0xF7C9;        // \(
inline constexpr Unicode RawSubscript = 0xF7CA;   // \_
inline constexpr Unicode RawUnderscript = 0xF7CB; // \+
inline constexpr Unicode RawFraction = 0xF7CC;    // \/
inline constexpr Unicode RawForm = 0xF7CD;        // \`
// For a run of blanks in linear syntax.
inline constexpr Unicode RawBlank = 0x0001;

constexpr bool IsLinearSyntaxCharacter(char32_t character)
{
    return character >= RawClose && character <= RawForm;
}

// What stands behind the backslash of each, in their order.
inline constexpr std::string_view LinearSyntaxSpellings(")!@#\0%^&*(_+/`", 14);

// 0 for all other characters.
constexpr char LinearSyntaxSpellingOf(Unicode character)
{
    return IsLinearSyntaxCharacter(character) ? LinearSyntaxSpellings[character - RawClose] : '\0';
}
// The operator that a backslash and this character are; 0 for none.
constexpr Unicode LinearSyntaxCharacterOf(char32_t spelling)
{
    const std::size_t place =
        spelling > 0 && spelling < 128 ? LinearSyntaxSpellings.find(char(spelling)) : std::string_view::npos;
    return place == std::string_view::npos ? 0 : Unicode(RawClose + place);
}

// What a space becomes between the factors of a product.
constexpr bool IsSpaceVariant(Unicode character)
{
    return character == TypedSpaceCharacter || character == ZeroWidthTimesCharacter ||
           character == SpaceTimesCharacter;
}
