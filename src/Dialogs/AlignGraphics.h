// Brings the edges of selected graphics in line with those of the first one.
#pragma once

#include "Foundation/Geometry.h"

class Notebook;

bool OpenAlignGraphics(Notebook& notebook);

// How a graphic stands in its cell: without magnification.
struct GraphicPlace
{
    Rect margins;                    // the distances from the edges of the cell
    FloatRect region = {0, 1, 0, 1}; // the part of the picture that shows
    Point size;                      // 0 where it is not known

    friend bool operator==(GraphicPlace const&, GraphicPlace const&) = default;
};
struct AlignedEdges
{
    bool left = true, top = true, right = true, bottom = true;
};
// Two opposite edges make it as large as the model; the other side follows where it keeps its proportions.
GraphicPlace AlignGraphic(GraphicPlace const& model, GraphicPlace place, AlignedEdges const& edges,
                          bool keepsProportions);
