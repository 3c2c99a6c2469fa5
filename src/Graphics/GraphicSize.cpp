#include "Graphics/GraphicSize.h"

#include "Boxes/BoxTree.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Graphics/GraphicDecoration.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/Ranges/GraphicFit.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using Length = GraphicFitRequest::Length;

// The sizes that have names, and the one that is usual.
struct UsualLengths
{
    double tiny, small, medium, large;
};
constexpr UsualLengths Widths = {100, 180, 360, 576}, Heights = {100, 216, 432, 720};

bool isAutomatic(double size)
{
    return size == OptionCode::Automatic || size == OptionCode::ImageAll;
}

// In lists and grids graphics are smaller. The last factor is for all further ones around.
double automaticFactor(GraphicRoot const& graphic)
{
    ExprObject const* const factors =
        GetCellStyleExpr(graphic.resolvedStyle, StyleOption::ImageSizeMultipliers);
    const auto isList = [](Box const& box) {
        return box.is(BoxTypeNumber::RowBox) && box.child(0) && box.child(0)->characters() == u"{";
    };
    int around = 0;
    for (Box const* box = graphic.parent; box; box = box->parent)
        around += box->is(BoxTypeNumber::GridBox) || isList(*box);
    const int place = std::min(around + 1, factors->isList() ? factors->length() : 0);
    return place > 0 ? factors->partReal(place) : 1;
}

// A number is a size, a name the most that there may be.
Length lengthFrom(double least, double most, double available, UsualLengths const& usual, double factor)
{
    const bool isAvailable = available > 0 && available < FixCoordToPoints(UnboundedWidth);
    if (most == OptionCode::ImageFull && isAvailable)
        return {available, available};
    if (most >= 0)
        return {most, std::clamp(least, 0.0, most)};
    if (most == OptionCode::ImageTiny)
        return {usual.tiny};
    if (most == OptionCode::ImageSmall)
        return {usual.small};
    if (most == OptionCode::ImageLarge)
        return {usual.large};
    if (most == OptionCode::ImageMedium)
        return {usual.medium};
    const double automatic = usual.medium * factor;
    return {isAvailable ? std::min(automatic, available) : automatic};
}

void takeSize(GraphicRoot const& graphic, double availableWidth, GraphicFitRequest& request)
{
    // In another graphic it leaves room for that one's own content.
    if (Box const* const around = FindEnclosingGraphic(graphic.parent)) {
        GraphicFitRequest outer;
        takeSize(static_cast<GraphicRoot const&>(*around), 0, outer);
        availableWidth = outer.width.target / 2;
    }
    std::array<double, 4> sizes;
    std::copy_n(graphic.option(GraphicOption::ImageSize).doubleValues(), sizes.size(), sizes.begin());
    const double magnification = GetFontMagnificationRatio(graphic.resolvedStyle->font);
    if (const double given = graphic.givenSize().x / magnification; given > 0)
        sizes[0] = sizes[1] = given;
    if (const double given = graphic.givenSize().y / magnification; given > 0)
        sizes[2] = sizes[3] = given;
    double width = sizes[1], height = sizes[3];
    const bool isWidthGiven = width >= 0 || width == OptionCode::ImageFull, isHeightGiven = height >= 0;
    // A name is one for both dimensions.
    if (!isWidthGiven && !isAutomatic(width) && isAutomatic(height))
        height = width;
    const double factor = automaticFactor(graphic);
    request.width = lengthFrom(sizes[0], width, availableWidth, Widths, factor);
    request.height = lengthFrom(sizes[2], height, 0, Heights, factor);
    // One that follows from the other takes what it needs.
    request.width.mayExceed = isHeightGiven && isAutomatic(width);
    request.height.mayExceed = isWidthGiven && isAutomatic(height);
}

double aspectRatio(GraphicRoot const& graphic)
{
    const double aspect = graphic.option(GraphicOption::AspectRatio).doubleValue();
    return aspect > 0 ? aspect : aspect == AspectRatioName::Full ? GraphicFitRequest::FullAspect : 0;
}

bool hasDecorations(GraphicRoot const& graphic)
{
    using enum BoxTypeNumber;
    return std::ranges::any_of(std::array{GridLinesBox, FrameOptionBox, AxesBox, Axes3DBox, PlotLabelBox},
                               [&](BoxTypeNumber type) {
                                   GraphicDecoration const* const part = graphic.decorationBox(type);
                                   return part && !part->isEmpty();
                               });
}

// As a whole smaller where it would be too large. Its letters keep their size, so that takes some steps.
GraphicFit fitWithin(GraphicFitRequest& request, FloatPoint const& most)
{
    constexpr int mostSteps = 5;
    GraphicFit fit = FitGraphic(request);
    const auto share = [](double most, double length) { return most / std::max(length, 1.0); };
    for (int step = 0; step < mostSteps; ++step) {
        const double scale = std::min(share(most.x, fit.image.x), share(most.y, fit.image.y));
        if (!(scale < 1))
            break;
        for (Length* const length : {&request.width, &request.height}) {
            length->target *= scale;
            length->least *= scale;
        }
        fit = FitGraphic(request);
    }
    return fit;
}

double numberOr(double value, double otherwise)
{
    return value == OptionCode::Automatic ? otherwise : value;
}

}

FloatRect GraphicMargins(GraphicRoot const& graphic)
{
    FloatRect margins = graphic.option(GraphicOption::ImageMargins).doubleRectValue();
    constexpr double ofPaper = 4;
    for (double* const side : {&margins.left, &margins.right, &margins.bottom, &margins.top})
        *side = (*side < 0 ? 0 : std::min(*side, CoordinateLimit)) + (graphic.isOnPaper() ? ofPaper : 0);
    return margins;
}

FloatPoint ExpectedPlotSize(GraphicRoot const& graphic, FormatLimits const& available)
{
    GraphicFitRequest request;
    takeSize(graphic,
             FixCoordToPoints(available.width) / GetFontMagnificationRatio(graphic.resolvedStyle->font),
             request);
    const PlotRange range = graphic.shownRange();
    const double width = std::max(request.width.target, 1.0), height = std::max(request.height.target, 1.0);
    const double asked = aspectRatio(graphic);
    const double aspect = asked > 0                                ? asked
                          : asked == GraphicFitRequest::FullAspect ? height / width
                                                                   : range[1].length() / range[0].length();
    return width * aspect > height ? FloatPoint{height / aspect, height} : FloatPoint{width, width * aspect};
}

GraphicSize FindGraphicSize(GraphicRoot const& graphic, FormatLimits const& available, Point most,
                            CoordinateFrames const& around)
{
    const double magnification = GetFontMagnificationRatio(graphic.resolvedStyle->font);
    const PlotRange range = graphic.shownRange();
    GraphicFitRequest request;
    request.x = range[0];
    request.y = range[1];
    takeSize(graphic, FixCoordToPoints(available.width) / magnification, request);

    request.aspectRatio = aspectRatio(graphic);
    // A strip is as high as any other picture, or all below it would be out of sight.
    constexpr double strip = 20;
    if (request.aspectRatio == 0 && range[1].length() > strip * range[0].length())
        request.height.mayExceed = false;
    FloatRect const& region = graphic.option(GraphicOption::PlotRegion).doubleRectValue();
    request.region = {numberOr(region.left, 0), numberOr(region.right, 1), numberOr(region.bottom, 0),
                      numberOr(region.top, 1)};

    FloatRect const& padding = graphic.option(GraphicOption::ImagePadding).doubleRectValue();
    FloatRect const& asked = graphic.option(GraphicOption::PlotRange).doubleRectValue();
    const bool isClipped = graphic.clipsToPlotRange();
    const auto end = [isClipped](double sidePadding, double rangeEnd) {
        const bool followsContent = rangeEnd == OptionCode::All || rangeEnd == OptionCode::Automatic;
        return ImageRangeRequest::End{sidePadding >= 0, std::max(sidePadding, 0.0),
                                      followsContent && !isClipped};
    };
    // Round letters reach a little beyond the line on which they stand. On pixels a line on the right or the
    // lower edge fills those beyond it.
    const bool isOnPixels = GetFontType(graphic.resolvedStyle->font) == FontType::Bitmap;
    const bool isDecorated = hasDecorations(graphic);
    const auto room = [&](double sidePadding, double rangeEnd, double ofLine) {
        constexpr double ofLetters = 0.5;
        const double points = sidePadding >= 0                                  ? 0
                              : isDecorated                                     ? std::max(ofLetters, ofLine)
                              : isOnPixels && end(sidePadding, rangeEnd).isOpen ? ofLine
                                                                                : 0;
        return points / magnification;
    };
    const double pixel = isOnPixels ? 1 : 0;
    request.margins = {.left = room(padding.left, asked.left, 0),
                       .right = room(padding.right, asked.right, pixel),
                       .bottom = room(padding.bottom, asked.bottom, pixel),
                       .top = room(padding.top, asked.top, 0)};
    request.measure = [&](int axis, double unitsPerWidth, double pointsPerWidth) {
        ImageRangeRequest measuring;
        measuring.axis = axis;
        measuring.range = range;
        measuring.printersPoint = {around.frame().deviceUnitX, around.frame().deviceUnitY};
        measuring.low = axis == 0 ? end(padding.left, asked.left) : end(padding.bottom, asked.bottom);
        measuring.high = axis == 0 ? end(padding.right, asked.right) : end(padding.top, asked.top);
        measuring.unitsPerWidth = unitsPerWidth;
        measuring.pointsPerWidth = pointsPerWidth;
        ImageRangeProbe probe(measuring);
        graphic.measureParts(probe);
        return probe;
    };

    const FloatRect margins = GraphicMargins(graphic);
    const auto within = [magnification](FixCoord length, double around) {
        return std::max(FixCoordToPoints(length) / magnification - around, 1.0);
    };
    const GraphicFit fit = fitWithin(request, {within(most.x, margins.left + margins.right),
                                               within(most.y, margins.top + margins.bottom)});
    const double centerX = fit.image.x * (request.region.left + request.region.right) / 2;
    const double centerY = fit.image.y * (2 - request.region.bottom - request.region.top) / 2;
    GraphicSize size;
    const auto inUnits = [magnification](double points) {
        return RoundedLength(points * magnification * FixCoordsPerPoint);
    };
    size.width = inUnits(fit.image.x + margins.left + margins.right);
    size.height = inUnits(fit.image.y + margins.top + margins.bottom);
    GraphicPlacement& placement = size.placement;
    placement.plot.left = (centerX - fit.plot.x / 2 + margins.left) * magnification;
    placement.plot.right = placement.plot.left + fit.plot.x * magnification;
    placement.plot.top = (centerY - fit.plot.y / 2 + margins.top) * magnification;
    placement.plot.bottom = placement.plot.top + fit.plot.y * magnification;
    placement.xScale = fit.scale.x;
    placement.yScale = fit.scale.y;
    placement.xOffset = fit.offset.x;
    placement.yOffset = fit.offset.y;
    placement.xMin = range[0].min;
    placement.xMax = range[0].max;
    placement.yMin = range[1].min;
    placement.yMax = range[1].max;
    placement.magnification = magnification;
    const double axis = graphic.axesOrigin().y * fit.scale.y + fit.offset.y;
    size.axisFromTop = PointsToFixCoord(placement.plot.bottom - axis * magnification);
    return size;
}
