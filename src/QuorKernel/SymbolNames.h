// How the kernel names symbols: those of System` and Global` stand without their context.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>

std::string_view ShortSymbolName(std::string_view name);
ExprRef WithShortSymbolNames(ExprObject const* expression);

// Whether the kernel knows the name by itself, so that it is no variable.
bool IsSystemName(std::string_view name);
// f(x), for an f that is the user's.
bool CallsOwnFunction(ExprObject const* call);
std::string InSmallLetters(std::string_view name);
// Whether they are the same but for one letter that is missing, too many or another one. Case doesn't count.
bool AreAlikeNames(std::string_view name, std::string_view word);
// The user's N, after N(t) = 500 2^t: the function N[x] has the name itself.
ExprRef OwnFunctionBeside(ExprObject const* name);
// The symbol that a name in the input means, where new ones stand in this context.
ExprRef SymbolOfInput(std::string_view name, std::string_view context);
