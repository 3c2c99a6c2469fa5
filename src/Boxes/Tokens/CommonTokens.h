// The tokens that the program itself puts into formulas.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Foundation/Types.h"

enum TokenCharacter : Unicode
{
    EmptyOperandCharacter = 0xF3AE,  // an operand that is missing
    ImplicitTimesCharacter = 0xF3AD, // between operands side by side
    ScriptBaseCharacter = 0xF3AF,    // the base of a script that has none
    TypedSpaceCharacter = 0xF39F,
    ZeroWidthTimesCharacter = 0xF35F,
    SpaceTimesCharacter = 0xF3B0,          // a space that is shown as a multiplication sign
    PlaceholderCharacter = 0xF528,         // a square to be filled
    SelectedPlaceholderCharacter = 0xF527, // the one that takes the selection
    InvisibleQuoteCharacter = 0xF3B5,
    AliasDelimiterCharacter = 0xF764,
    ContinuationCharacter = 0xF3B1, // at the end of a broken token
    IndentingNewlineCharacter = 0xF3A3,
    StructureCharacter = 0xF3A1 // stands for structure in the text of a tree
};

// The operators of linear syntax, as single characters.
enum RawBoxCharacter : Unicode
{
    RawClose = 0xF7C0,       // \)
    RawInterpret = 0xF7C1,   // \!
    RawRadical = 0xF7C2,     // \@
    RawHash = 0xF7C3,        // \#
    RawOtherscript = 0xF7C5, // \%
    RawSuperscript = 0xF7C6, // \^
    RawOverscript = 0xF7C7,  // \&
    RawBox = 0xF7C8,         // \*
    RawOpen = 0xF7C9,        // \(
    RawSubscript = 0xF7CA,   // \_
    RawUnderscript = 0xF7CB, // \+
    RawFraction = 0xF7CC,    // \/
    RawForm = 0xF7CD         // \`
};

// Stands wherever a box is required and none exists.
BoxSlot MakeEmptyOperand();
BoxSlot MakeImplicitTimes();
BoxSlot MakeScriptBase();
BoxSlot MakeSpaceToken();
// To be filled by whoever types or pastes there.
BoxSlot MakePlaceholderToken(bool takesSelection = false);
