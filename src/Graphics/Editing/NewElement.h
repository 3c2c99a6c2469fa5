// An element that a drawing tool makes.
#pragma once

#include "Boxes/Box.h"
#include "Boxes/CoordinateFrames.h"
#include "Expressions/ExprObject.h"
#include "Graphics/GraphicsTools.h"

#include <vector>

class GraphicRoot;
class Graphics;

class NewElement
{
public:
    // The place of the graphic among what is around it counts as it is now.
    NewElement(GraphicRoot const& graphic, GraphicsTool tool);

    // From the first click to where the mouse is, in drawing coordinates. A circle has its centre there and a
    // corner of the rectangle around it, a rectangle two opposite corners.
    std::vector<FloatPoint> points;

    // In the style for new elements; null while there are too few points.
    BoxSlot make() const;
    // Of enough points that are entered one by one: the next element takes its place.
    BoxSlot makeUnfinished() const;
    void draw(Graphics& graphics, CellStyle* style) const;

private:
    ExprRef expression() const;

    GraphicsTool const tool;
    CoordinateFrames frames;
};

// Keeps a way from one point to the next horizontal or vertical; that to the corner of a circle or a
// rectangle becomes a diagonal.
FloatPoint ConstrainedPoint(GraphicsTool tool, FloatPoint const& from, FloatPoint const& to);

// In front of everything that is there, and in the place of an unfinished one. Answers where it stands in the
// graphic.
CharacterRange AddElement(GraphicRoot& graphic, BoxSlot element);
