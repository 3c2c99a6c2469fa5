// Decorations of boxes: backgrounds, highlights, and the marks of errors and of the debugger.
#pragma once

#include "Foundation/Geometry.h"

class Box;
struct DrawingWalk;

enum class BoxOrnament : std::uint8_t
{
    Background,
    LeafBackground, // of a token; drawn like the other
    Underline,
    Highlight
};

// What the debugger and the report of errors say about a box.
enum class BoxAnnotation : std::uint8_t
{
    Breakpoint,
    EvaluatorPosition,
    StackPosition,
    FormattingError
};
// Filled under the content, outlined over it.
enum class AnnotationPart : std::uint8_t
{
    Fill,
    Outline
};

// Draws nothing for a box without a style, or one that shows no contents.
void DrawBoxOrnament(Box const& box, int position, FixCoord x, FixCoord y, BoxOrnament ornament,
                     DrawingWalk& data);
void DrawBoxAnnotation(Box const& box, int position, FixCoord x, FixCoord y, BoxAnnotation annotation,
                       AnnotationPart part, DrawingWalk& data);
