// How high a line of text is: as its fonts say, as the characters that reach further, and as its objects.
#pragma once

#include "Text/TextLine.h"

class StyledText;

void MeasureLineHeight(StyledText const& text, TextLine& line);
