// The rectangle that drawing has touched so far, in device coordinates.
#pragma once

#include "Drawing/GraphicsState.h"

#include <span>

class GraphicsPath;

class DrawnArea
{
public:
    // EmptyRect while nothing was drawn.
    Rect const& bounds() const { return area; }
    void reset() { area = EmptyRect; }

    // These take what is given in user space, as far as the clip lets it through, and answer whether any of
    // it shows.
    bool add(GraphicsState const& state, Rect const& rect);
    bool add(GraphicsState const& state, std::span<Point const> points);
    // Lines as wide as the pen, with the tips of their mitres and the corners of their ends.
    bool addLines(GraphicsState const& state, std::span<Point const> points, bool isClosed);
    bool addPath(GraphicsState const& state, GraphicsPath const& path, bool stroked);
    // Ink whose place on the device a transform gives.
    bool addText(GraphicsState const& state, Rect const& ink, Transform2D const& placement);
    bool addDeviceRect(GraphicsState const& state, Rect const& rect);

private:
    Rect area = EmptyRect;
};

// The rectangle around points; InvertedRect without any.
Rect BoundsOfPoints(std::span<Point const> points);
