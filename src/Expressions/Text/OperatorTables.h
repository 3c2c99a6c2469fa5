// The tables that the build makes of resources/operators.tsv. Others ask the functions of LexicalClass.h.
#pragma once

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"

struct LexicalCharacter
{
    Unicode character;
    LexicalClass const* info;
};

extern std::span<OperatorToken const> const OperatorTokenTable;
extern std::span<LexicalCharacter const> const LexicalCharacterTable;
// All other characters that are operators, in the order of their codes.
extern std::span<Unicode const> const OperatorCharacterTable;
