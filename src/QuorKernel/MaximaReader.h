// Formulas that were typed in two dimensions, in maxima's names.
#pragma once

#include "Expressions/ExprObject.h"

#include <functional>
#include <string>
#include <vector>

// A name right before a bracket is called, as in maxima's lines, and sin² where `isFunction` knows the name.
using IsMaximaFunction = std::function<bool(std::string const& name)>;
bool IsNameInMaxima(ExprObject const* box);
// Both throw a SyntaxFault.
ExprRef ReadMaximaFormula(ExprObject const* boxes, IsMaximaFunction const& isFunction);
// As it is read among the text around it: brackets that it opens or closes can have their partners there, and
// a/ before b²+c is (a/b²)+c.
std::string WriteMaximaLines(ExprObject const* boxes, IsMaximaFunction const& isFunction);
