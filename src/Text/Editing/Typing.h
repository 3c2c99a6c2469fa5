// What becomes of characters as they are typed or pasted: names of characters become these or the other way
// round, aliases and words that a style replaces their text.
#pragma once

#include "Text/Editing/TextSelection.h"
#include "Text/StyledText.h"

class ExprObject;

// Shows escapes as the text's settings say: \[Alpha] as the character, or the character by its name. The
// selection stays where it was in the text. Answers whether anything has changed.
bool ConvertEscapes(StyledText& text, TextSelection& selection, int start, int end);

// After typing, around the caret: an alias that was closed, an escape, a word that was finished.
bool ConvertTypedText(StyledText& text, TextSelection& selection);

// Reads what is more than a string or a number into a text: styles, values, and boxes as a cell in it. The
// cells set one.
class TextReader
{
public:
    virtual ~TextReader() = default;
    // Nothing where it can't be read, in a text without a notebook, say.
    virtual std::optional<StyledText> read(StyledText const& place, ExprObject const* expression) const = 0;
};
void SetTextReader(TextReader const* reader);
