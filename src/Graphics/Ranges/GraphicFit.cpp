#include "Graphics/Ranges/GraphicFit.h"

#include <algorithm>
#include <numbers>
#include <optional>

namespace {

// One axis, as often as it is asked for.
class MeasuredAxis
{
public:
    MeasuredAxis(GraphicFitRequest const& request, int axis) : request(request), axis(axis) {}

    ImageRangeProbe const& with(double newUnits, double newPoints)
    {
        if (!probe || newUnits != units || newPoints != points) {
            units = newUnits;
            points = newPoints;
            probe.emplace(request.measure(axis, units, points));
        }
        return *probe;
    }

private:
    GraphicFitRequest const& request;
    int const axis;
    double units = 0, points = 0;
    std::optional<ImageRangeProbe> probe;
};

// Texts that are too long for the picture would leave the plot no room: then it takes half of the picture,
// and they are cut off.
ImageRangeProbe::Fit fitInto(double length, ImageRangeProbe const& measured, PlotInterval const& range)
{
    constexpr double leastPart = 0.1;
    ImageRangeProbe::Fit found = measured.fitToLength(length);
    const double half = length / 2 / range.length();
    if (length > 0 && found.scale < 2 * half * leastPart)
        found = {.scale = half, .offset = length / 4 - range.min * half, .length = length};
    return found;
}

class Fitting
{
public:
    explicit Fitting(GraphicFitRequest const& request)
        : request(request), width(request.width), height(request.height), region(request.region)
    {
        // A region without extent is none.
        if (!(region.left < region.right))
            region.left = 0, region.right = 1;
        if (!(region.bottom < region.top))
            region.bottom = 0, region.top = 1;
    }

    GraphicFit fit();

private:
    void fitOnce();
    bool narrowLimits();
    ImageRangeProbe const& measuredX() { return across.with(request.x.length(), 0); }
    ImageRangeProbe const& measuredY();
    void take(double& plot, double& scale, double& offset, ImageRangeProbe::Fit const& found)
    {
        plot = found.length;
        scale = found.scale;
        offset = found.offset;
    }
    void takeX(ImageRangeProbe::Fit const& found)
    {
        take(fitted.plot.x, fitted.scale.x, fitted.offset.x, found);
    }
    void takeY(ImageRangeProbe::Fit const& found)
    {
        take(fitted.plot.y, fitted.scale.y, fitted.offset.y, found);
    }

    // The scale of one axis from that of the other. The ratio of their ranges alone may be beyond all
    // numbers.
    double upFrom(double across) const
    {
        return request.aspectRatio > 0
                   ? across * request.x.length() * request.aspectRatio / request.y.length()
                   : across;
    }
    double acrossFrom(double up) const
    {
        return request.aspectRatio > 0 ? up * request.y.length() / request.aspectRatio / request.x.length()
                                       : up;
    }

    double paddingX() const { return request.margins.left + request.margins.right; }
    double paddingY() const { return request.margins.bottom + request.margins.top + request.labelHeight; }

    GraphicFitRequest const& request;
    GraphicFitRequest::Length width, height;
    FloatRect region;
    MeasuredAxis across{request, 0}, up{request, 1};
    bool isFull = false;
    GraphicFit fitted;
};

ImageRangeProbe const& Fitting::measuredY()
{
    const double length = request.x.length();
    if (isFull)
        return up.with(0, length * fitted.scale.x);
    return up.with(request.aspectRatio > 0 ? request.y.length() / request.aspectRatio : length, 0);
}

void Fitting::fitOnce()
{
    const double natural = request.y.length() / request.x.length();
    isFull =
        request.aspectRatio == GraphicFitRequest::FullAspect && !width.isFlexible() && !height.isFlexible();
    const double aspect = request.aspectRatio > 0 ? request.aspectRatio : natural;
    if (width.isFlexible() && height.isFlexible()) {
        GraphicFitRequest::Length& tighter = aspect > height.target / width.target ? height : width;
        tighter.least = tighter.target;
    }

    const bool isWidthFixed = !width.isFlexible(), isHeightFixed = !height.isFlexible();
    if (isWidthFixed)
        takeX(fitInto(width.target * (region.right - region.left) - paddingX(), measuredX(), request.x));
    if (isHeightFixed)
        takeY(fitInto(height.target * (region.top - region.bottom) - paddingY(), measuredY(), request.y));
    FloatPoint const& scale = fitted.scale;
    if (!isWidthFixed) {
        takeX(scale.y > LeastScaleOf(request.y) ? measuredX().fitToScale(acrossFrom(scale.y))
                                                : measuredX().fitToLength(fitted.plot.y * std::numbers::phi));
    } else if (!isHeightFixed) {
        takeY(scale.x > LeastScaleOf(request.x) ? measuredY().fitToScale(upFrom(scale.x))
                                                : measuredY().fitToLength(fitted.plot.x / std::numbers::phi));
    } else if (!isFull) {
        // The plot keeps its form and leaves room in one direction.
        if (scale.x > acrossFrom(scale.y))
            takeX(measuredX().fitToScale(acrossFrom(scale.y)));
        else if (scale.x < acrossFrom(scale.y))
            takeY(measuredY().fitToScale(upFrom(scale.x)));
    }
}

// What came out too large or too small becomes fixed.
bool Fitting::narrowLimits()
{
    const auto narrow = [](GraphicFitRequest::Length& length, double found) {
        if (found < length.least)
            length.target = length.least;
        else if (!length.mayExceed && found > length.target && length.isFlexible())
            length.least = length.target;
        else
            return false;
        return true;
    };
    const bool isWidthNew =
        width.isFlexible() && narrow(width, (fitted.plot.x + paddingX()) / (region.right - region.left));
    return (height.isFlexible() &&
            narrow(height, (fitted.plot.y + paddingY()) / (region.top - region.bottom))) ||
           isWidthNew;
}

GraphicFit Fitting::fit()
{
    fitOnce();
    if (narrowLimits())
        fitOnce();
    fitted.offset.x += request.margins.left;
    fitted.offset.y += request.margins.bottom;
    fitted.plot.x += paddingX();
    fitted.plot.y += paddingY();
    fitted.image = {width.isFlexible() ? fitted.plot.x / (region.right - region.left) : width.target,
                    height.isFlexible() ? fitted.plot.y / (region.top - region.bottom) : height.target};
    return fitted;
}

}

GraphicFit FitGraphic(GraphicFitRequest const& request)
{
    return Fitting(request).fit();
}
