// Gives the evaluator the values of this kernel's symbols.
#pragma once

#include "Expressions/FrontEndServices.h"

class Variables : public FrontEndServices
{
public:
    Variables() { SetFrontEndServices(this); }
    ~Variables() override { SetFrontEndServices(nullptr); }

    FrontEndValueHandler const* valueHandler(ExprObject const* symbol) const override;
};

// Those of which an answer tells something, as x == 3 and v[t] == 2 t do, alone or in lists.
std::vector<ExprRef> LettersToldBy(ExprObject const* answer);
// After s = (y[t] == 2 t), y /. s is y[t] /. s.
ExprRef WithCallsTold(ExprRef const& formula, ExprObject const* answer);
// They stand for themselves in it, whatever values they have: it asks nothing.
ExprRef ValueOfAnswer(ExprObject const* answer);
// The same for an input that is still to be evaluated.
ExprRef AsAnswer(ExprRef const& result);
// The list that a letter has, or its formula comes to. Null for any other value, and while it is open.
ExprRef ListOfLetter(ExprRef const& letter);
// A formula that waits, for a condition or a call, has the values that its letters and functions have now.
// What nobody can say before the call, as the steps of a program, waits with it.
ExprRef WithValuesOfLetters(ExprObject const* part);
// Whether a case of if(x > 0, y = 1) does something, which it may where the condition holds alone.
bool IsStep(ExprObject const* branch);
// What a definition, {input, f[x_]}, makes where functions are given, which get their names here: after
// half(f, x) = f(x)/2, half(sin, x) calls Sin. Null where it calls none of them.
ExprRef FunctionOfFunctions(ExprObject const* definition, std::vector<ExprRef>& arguments);
// After T(f, x) = diff(f, x), T(t^2, t) derives by t itself, and only T(t^2, 3) by a letter that then is 3.
ExprRef WithLettersGiven(ExprRef const& formula, ExprObject const* definition,
                         std::vector<ExprRef> const& arguments);
