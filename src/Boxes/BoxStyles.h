// The styles and options that boxes are laid out with.
#pragma once

#include "Boxes/Box.h"

class EvaluationContext;
struct TypedColor;

// The style with the DefaultBaseStyle and BaseStyle of the type laid over it: the box's own, or those that
// the style gives its type.
sCellStyle* BoxResolveStyleOption(Box const& box, sCellStyle* style, EvaluationContext& context);
// The same with DefaultLabelStyle and LabelStyle.
sCellStyle* BoxResolveLabelStyle(Box const& box, sCellStyle* style, EvaluationContext& context);
// The box's option holder becomes its own options merged into those that the style gives its type.
void ResolveMetaclassForStyle(Box& box, sCellStyle const* style, FormatInfo const& info);

// Whether the box draws a background: its colour differs from the one around it. That colour, blended,
// becomes the one that the boxes in it are compared with.
void BoxComputeBackgroundFlag(Box& box, sCellStyle const* style, sCellStyle const* outerStyle,
                              FormatInfo& info);
void BoxUpdateBackgroundFlag(Box& box, TypedColor const& around, TypedColor const& own, FormatInfo& info);

// For content that stands on a colour of its own: text goes by it. What is no colour lets through what is
// behind.
sCellStyle* StyleOnGround(sCellStyle* style, TypedColor const& ground);

// A length of the style in printer's points: Thickness, EdgeThickness or PointSize. Outside of graphics a
// part of the plot counts as points.
double GraphicsStyleLength(sCellStyle const* style, CellStyleCommand option);

// How a box stands on the line: the point of the box that is aligned, and the point of the text around it.
// Keywords have codes; other numbers are parts of the height, counted from below.
struct BoxAlignment
{
    enum Code
    {
        Top = 12,
        Bottom,
        Baseline,
        Axis,
        Center,
        Ex,
        Automatic
    };
    double position = Baseline;
    double reference = Baseline;
};
// Divides the height anew. `axis` replaces the middle of the box where the position is Axis.
void ComputeBoxAlignment(sCellStyle const* style, BoxAlignment const& alignment, FixCoord& ascent,
                         FixCoord& descent, FixCoord const* axis = nullptr);
