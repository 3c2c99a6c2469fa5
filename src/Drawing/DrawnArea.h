// The rectangle that drawing has touched so far, in device coordinates.
#pragma once

#include "Drawing/NGState.h"

#include <span>

class NGConcretePath;

class DrawnArea
{
public:
    // EmptyRect while nothing was drawn.
    NRect const& bounds() const { return area; }
    void reset() { area = EmptyRect; }

    // These take what is given in user space, as far as the clip lets it through, and answer whether any of
    // it shows.
    bool add(NGState const& state, NRect const& rect);
    bool add(NGState const& state, std::span<NPoint const> points);
    // Lines as wide as the pen, with the tips of their mitres and the corners of their ends.
    bool addLines(NGState const& state, std::span<NPoint const> points, bool isClosed);
    bool addPath(NGState const& state, NGConcretePath const& path, bool stroked);
    // Ink whose place on the device a transform gives.
    bool addText(NGState const& state, NRect const& ink, Transform2D const& placement);
    bool addDeviceRect(NGState const& state, NRect const& rect);

private:
    NRect area = EmptyRect;
};

// The rectangle around points; InvertedNRect without any.
NRect BoundsOfPoints(std::span<NPoint const> points);
