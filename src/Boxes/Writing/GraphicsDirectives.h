// The graphics options of a style as the directives that set them in a graphic.
#pragma once

#include "Boxes/BoxTypes.h"
#include "Expressions/ExprObject.h"
#include "Options/CommandTypes.h"

#include <vector>

struct CellStyle;

struct StyleAsDirectives
{
    std::vector<ExprRef> directives; // colours, sizes, then EdgeForm and FaceForm
    CellStyle* rest;                 // what no directive says, and what one would say more than that
};
// What is read again from both draws the element as the style does. Backs of faces count in three dimensions
// only.
StyleAsDirectives WriteAsDirectives(CellStyle* style, BoxContext context, BoxTypeNumber element);

enum class ElementKind
{
    Line,
    Arrow,
    Point,
    Area,
    Text, // or whatever else an inset shows
    Other // what holds others, and all in space
};
ElementKind KindOfElement(BoxTypeNumber element);
// Whether a graphics option changes how such elements look. Those that hold something may have use for each.
bool IsDrawnWith(ElementKind kind, CommandOrOption option);

// What drawing in a graphic depends on, and nothing else that the style sets.
CellStyle* OnlyGraphicsDirectives(CellStyle* style);
// What gives things the look of the second where the first holds.
CellStyle* GraphicsDirectivesBetween(CellStyle const* around, CellStyle* style);
