// What other programs offer becomes cells, or a piece of text or of a formula. Where a reading is a guess the
// user is asked.
#pragma once

#include "Notebook/Clipboard/SystemClipboard.h"

class OfferedData;

bool CanTakeOutsideContent(OfferedData const& offered);

struct PasteTarget
{
    Notebook& notebook; // where the selection is that it will replace
    ClipboardFormat format = BestClipboardFormat;
    bool namesFiles = false; // instead of taking what they hold, as code and plain text do anyway
};
// Nothing is in the clipboard afterwards when nothing offered could be read.
void TakeOutsideContent(OfferedData const& offered, Clipboard& clipboard, PasteTarget const& target);
