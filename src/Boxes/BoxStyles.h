// The styles and options that boxes are laid out with.
#pragma once

#include "Boxes/Box.h"
#include "Options/KeywordTypes.h"

class EvaluationContext;
struct TypedColor;

// The style with the DefaultBaseStyle and BaseStyle of the type laid over it: the box's own, or those that
// the style gives its type.
CellStyle* ResolveBaseStyle(Box const& box, CellStyle* style, EvaluationContext& context);
// The same with DefaultLabelStyle and LabelStyle.
CellStyle* ResolveLabelStyle(Box const& box, CellStyle* style, EvaluationContext& context);
// The box's option holder becomes its own options merged into those that the style gives its type.
void ResolveOptionsForStyle(Box& box, CellStyle const* style, FormatPass const& info);

// Whether the box draws a background: its colour differs from the one around it. That colour, blended,
// becomes the one that the boxes in it are compared with.
void ComputeBackgroundMark(Box& box, CellStyle const* style, CellStyle const* outerStyle, FormatPass& info);
void UpdateBackgroundMark(Box& box, TypedColor const& around, TypedColor const& own, FormatPass& info);

// For content that stands on a colour of its own: text goes by it. What is no colour lets through what is
// behind.
CellStyle* StyleOnGround(CellStyle* style, TypedColor const& ground);

// A length of the style in printer's points: Thickness, EdgeThickness or PointSize. Outside of graphics a
// part of the plot counts as points.
double GraphicsStyleLength(CellStyle const* style, StyleOption option);

// How a box stands on the line: the point of the box that is aligned, and the point of the text around it.
// Either is a BaselinePosition; other numbers are parts of the height, counted from below.
struct BoxAlignment
{
    double position = double(BaselinePosition::Baseline);
    double reference = double(BaselinePosition::Baseline);
};
// Divides the height anew. `axis` replaces the middle of the box where the position is Axis.
void ComputeBoxAlignment(CellStyle const* style, BoxAlignment const& alignment, FixCoord& ascent,
                         FixCoord& descent, FixCoord const* axis = nullptr);
