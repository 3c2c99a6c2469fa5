// The content of a cell: BoxData[boxes] or BoxData[{line, ...}].
#pragma once

#include "Boxes/Box.h"

// That of the program itself. Older ones are read by the legacy reader.
double BoxFormatVersion();

// The argument of BoxData as one box: lines in a row with newlines between them, in a FormBox when they name
// a form. Null when a line cannot be read.
BoxSlot SynaptorReadBoxDataContent(SYLink* link, double version);

// A whole BoxData expression; an error box for anything else.
BoxSlot SynaptorReadBoxData(SYLink* link);
// The same behind its head.
BoxSlot SynaptorReadBoxData(SYLink* link, int argumentCount, double version);

// Whether a line begins or ends with space, or with a text that is not tokenized yet.
bool BoxDataElementIsSpacing(Box const* box);
