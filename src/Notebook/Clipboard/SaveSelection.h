// What is selected becomes a file that other programs read.
#pragma once

#include "Notebook/Clipboard/SystemClipboard.h"

// The argument names the format, or the file and the format; without a file the user chooses one.
bool SaveSelectionSpecial(Notebook& notebook, MenuCommandRecord const& record);
