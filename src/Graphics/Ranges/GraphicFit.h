// How a plot range becomes a picture: its size, the place of the plot in it, and the scale.
#pragma once

#include "Graphics/Ranges/ImageRange.h"

#include <functional>

struct GraphicFitRequest
{
    // One dimension of the picture in points. It is flexible when it may be less than the target.
    struct Length
    {
        double target = 360, least = 0;
        bool mayExceed = false;

        bool isFlexible() const { return least < target; }
    };

    PlotInterval x, y;
    static constexpr double FullAspect = -1; // the plot fills the picture
    double aspectRatio = 0;                  // height to width; 0 gives both axes the same unit
    Length width, height;
    // The part of the picture that the plot takes.
    FloatRect region = {0, 1, 0, 1};
    // Room that lines along the edges need, and a label above the plot.
    FloatRect margins;
    double labelHeight = 0;
    // Goes through the graphic for one axis, where a length that is a part of the plot's width means that
    // much.
    std::function<ImageRangeProbe(int axis, double unitsPerWidth, double pointsPerWidth)> measure;
};

struct GraphicFit
{
    FloatPoint image, plot; // sizes
    // A value v stands at v scale + offset, counted from the plot's left or lower edge.
    FloatPoint scale, offset;
};

GraphicFit FitGraphic(GraphicFitRequest const& request);
