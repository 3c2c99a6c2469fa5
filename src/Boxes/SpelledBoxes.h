// Boxes that a string spells in linear syntax. They come to life where it shows in a formula, or is pasted
// there.
#pragma once

#include "Expressions/ExprObject.h"

using BoxTest = bool (*)(ExprObject const& box);

// Whether all that it spells pass the test, however they are escaped. True without any.
bool AreSpelledBoxes(BoxTest test, ExprObject const& string);
