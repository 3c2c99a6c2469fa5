// The style option DrawHighlighted: wrappers draw their content with a highlight over it.
#pragma once

class Box;
struct DrawingWalk;
struct CellStyle;

bool IsDrawnHighlighted(CellStyle const* style);
// Draws the box as any other, and the highlight that its style asks for. True ends the walk.
bool DrawWithHighlight(Box& box, int x, int y, int position, DrawingWalk& data);
