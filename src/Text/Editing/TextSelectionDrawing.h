// Showing what is selected in a text, as formulas do.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;
class StyledText;
struct TextSelection;

struct SelectionLook
{
    bool isActive = true; // takes keys: only then it has a caret
    bool showsCaret = true;
};
// Over the drawn text, whose corner lies at the origin.
void DrawTextSelection(Graphics& graphics, StyledText const& text, TextSelection const& selection,
                       Point origin, SelectionLook const& look);
// What it covers, in the text's coordinates, with a pixel of room.
Rect TextSelectionArea(StyledText const& text, TextSelection const& selection);
