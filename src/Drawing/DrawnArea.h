// The rectangle that drawing has touched so far, in device coordinates.
#pragma once

#include "Drawing/NGState.h"

#include <span>

class DrawnArea
{
public:
    // EmptyRect while nothing was drawn.
    NRect const& bounds() const { return area; }
    void reset() { area = EmptyRect; }

    // What is given in user space, widened by half the pen when it is stroked, as far as the clip lets it
    // through.
    void add(NGState const& state, NRect const& rect, bool stroked = false);
    void add(NGState const& state, std::span<NPoint const> points, bool stroked = false);
    // Ink whose place on the device a transform gives.
    void addText(NGState const& state, NRect const& ink, Transform2D const& placement);
    void addDeviceRect(NGState const& state, NRect const& rect, bool stroked = false);

private:
    NRect area = EmptyRect;
};

// The rectangle around points; InvertedNRect without any.
NRect BoundsOfPoints(std::span<NPoint const> points);
