// Decorations of boxes: backgrounds, highlights, and the frames of errors and of the debugger.
#pragma once

#include "Foundation/Geometry.h"

class Box;
struct DrawData;

enum class BoxOrnament : std::uint8_t
{
    Background,
    LeafBackground, // of a token; drawn like the other
    Underline,
    Highlight,
    Breakpoint,
    EvaluatorPosition,
    StackPosition,
    FormattingError
};

// Draws nothing for a box without a style, or one that shows no contents.
void DrawBoxOrnamentation(Box const& box, int position, FixCoord x, FixCoord y, BoxOrnament ornament,
                          DrawData& data);
