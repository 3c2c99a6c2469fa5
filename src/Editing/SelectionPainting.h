// What a caret and a highlight look like, in formulas and in text.
#pragma once

#include "Foundation/Geometry.h"

#include <array>

class Graphics;
struct Font;

// How far a caret stands off the box or the characters beside it.
constexpr FixCoord CaretDistance = FixCoordsPerPoint / 2;

// The caret is as wide on the screen at every magnification. It inverts what is there, so that the second
// time takes it away.
void PaintCaret(Graphics& graphics, Rect const& caret, double magnification);

// The first line, the lines between and the last one; empty ones do not count. Where the selection does not
// take keys it is only framed. The font tells the ground behind the text, by which the tint goes.
void PaintHighlight(Graphics& graphics, std::array<Rect, 3> const& lines, Font* font, bool isActive);
// Around a control that takes keys, whose own colours stay as they are.
void PaintKeysFrame(Graphics& graphics, Rect const& control);
