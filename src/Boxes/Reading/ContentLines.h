// What the readers of a cell's lines share, the present one and the one for older content.
#pragma once

#include "Boxes/Box.h"

// A text that the scanner has not seen yet.
bool IsOpaqueToken(Box const& box);
// Puts the boxes of such a text in its place.
void TokenizeOpaqueToken(BoxSlot& slot, CellStyle* style);

// The form of the content, which is that of its first line.
class ContentForm
{
public:
    // Takes the FormBox off the line. One in another form keeps its own.
    void unwrap(BoxSlot& line);

    char const* name() const { return form; }
    // For texts that are tokenized; null without a form.
    CellStyle* style() const { return formStyle; }

private:
    char const* form = nullptr;
    CellStyle* formStyle = nullptr;
    bool isKnown = false;
};

// Between two lines.
BoxSlot MakeLineSeparator();
