// Short ways between boxes, their expressions and their text.
#pragma once

#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/ExprObject.h"

// Null when the expression is null or cannot be read.
BoxSlot BoxFromExpression(ExprObject const* expression, BoxContext context = BoxContext::Typeset);
// Null when the box cannot be written; $Failed when it takes more memory than a limit above 0.
ExprRef ExpressionFromBox(Box const& box, BoxLinkWriting const& info = {}, std::size_t sizeLimit = 0);

// The text of a box expression; null with the place of the error when it does not parse.
BoxSlot ParseBoxFromTextStream(TextStream* stream, long& errorPosition,
                               BoxContext context = BoxContext::Typeset);

// The whole text is one expression; null when it is not.
BoxSlot ParseBoxText(std::u16string_view text, BoxContext context = BoxContext::Typeset);
