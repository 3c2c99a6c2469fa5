// How high a line of text is: as its fonts say, as the characters that reach further, and as its objects.
#pragma once

#include "Text/LineRec.h"

class VXRec;

void MeasureLineHeight(VXRec const& text, LineRec& line);
