// Names in text that can be completed.
#pragma once

#include "Editing/Selecting/CodeContext.h"
#include "Text/Editing/TextMotion.h"

class StyledText;

// What was begun and not yet closed before the caret: the name of a character, an alias, or a file's name
// behind << or >> at the start of the text.
CompletionContext FindOpenName(StyledText const& text, int caret);
// The name before the caret, or all of the word that it stands in. Empty without one.
TextSpan NameAround(StyledText const& text, int caret, bool isWhole, bool hasUnderscores = false);
