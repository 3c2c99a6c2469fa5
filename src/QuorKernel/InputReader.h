// Text and boxes as expressions. Both go through the one reader of expression text, so the same operators
// mean the same everywhere.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/InputFaults.h"

#include <set>
#include <string>
#include <vector>

// The expressions of an input, a string of text or boxes; each line may hold one. Throws a SyntaxFault.
// Functions are given for these names in what it defines: f calls one in half(f, x) = f(x)/2.
std::vector<ExprRef> ReadInput(ExprObject const* input, std::set<std::string> const& givenFunctions = {});
// What stands between semicolons in one of them.
std::vector<ExprRef> StatementsIn(ExprRef const& input);
// The one expression that boxes stand for; Null for nothing. Throws a SyntaxFault.
ExprRef ReadBoxes(ExprObject const* boxes);
// Characters in rows, of which plain text leaves nothing out.
bool IsPlainText(ExprObject const* boxes);
// The characters of boxes, as link text.
std::string PlainTextOfBoxes(ExprObject const* boxes);
