// Selecting text with the mouse: what a click selects, and what follows while the button stays down. Whoever
// handles the press turns its points into the text's coordinates, and scrolls.
#pragma once

#include "Foundation/Geometry.h"
#include "Text/Editing/HotText.h"
#include "Text/Editing/TextSelection.h"

// A click places the caret, a second one in a row selects the word, a third the paragraph; dragging goes on
// by these. An extending click moves the nearer end of the selection.
class TextPress
{
public:
    TextPress(StyledText const& text, TextSelection& selection, Point point, int clickCount,
              bool isExtending);

    void dragTo(Point point);

private:
    TextSpan spanAt(Point point) const;
    void beginExtending(Point point);

    StyledText const& text;
    TextSelection& selection;
    int const clickCount;
    // Stays selected, or is the place where dragging began.
    TextSpan anchor;
};

// A press on text that acts: it is highlighted while the mouse is over it, and acts when released there.
class HotTextPress
{
public:
    HotTextPress(StyledText const& text, TextSelection& selection, HotText const& pressed);

    void dragTo(Point point);
    // What was clicked; otherwise what was selected before is so again.
    std::optional<HotText> end(Point point);
    void cancel();

private:
    StyledText const& text;
    TextSelection& selection;
    HotText const pressed;
    TextSelection const former;
};
