// Which functions are written as operators, and how. Only forms that the text reader turns into the same
// function again.
#pragma once

#include "Expressions/ExprObject.h"
#include "Expressions/LexicalClass.h"

#include <string_view>

enum class OperatorPlace : std::uint8_t
{
    None, // not an operator: head[a, b]
    Prefix,
    Infix,
    Postfix
};

struct OperatorForm
{
    OperatorPlace place = OperatorPlace::None;
    std::string_view text;
    bool hasSpaceBefore = false, hasSpaceAfter = false;
    int precedence = 0;
    LexicalGroup group = LexicalGroup::None;
};

// The form of a function with so many arguments.
OperatorForm FindOperatorForm(ExprObject const* head, int argumentCount);
// Whether the symbol has such a form with any number of arguments.
bool HasOperatorForm(ExprObject const* symbol);
