// Where a formula within a sentence may end a line, as in books: behind a relation, less gladly behind the
// sign of a sum, and never within brackets, fractions, roots, scripts and tables.
#pragma once

#include "Text/TextLine.h"

#include <vector>

class BoxDataBox;

// Their places are characters of the formula.
std::vector<ObjectBreak> FindSentenceBreaks(BoxDataBox const& formula);
