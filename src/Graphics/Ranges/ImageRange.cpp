#include "Graphics/Ranges/ImageRange.h"

#include "Graphics/Coordinates/CoordinateArray.h"
#include "Options/OptionValue.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

double along(int axis, FloatPoint const& point)
{
    return axis == 0 ? point.x : point.y;
}

}

ImageRangeProbe::Envelope::Envelope(Line const& first)
    : lines{{std::isfinite(first.units) ? first.units : 0, std::isfinite(first.points) ? first.points : 0}}
{}

void ImageRangeProbe::Envelope::add(Line const& line)
{
    if (!std::isfinite(line.units) || !std::isfinite(line.points))
        return;
    constexpr std::size_t most = 64;
    lines.push_back(line);
    if (lines.size() >= most)
        dropHiddenLines();
}

// Sorted by their slopes, each shows from the place where it crosses the one before.
void ImageRangeProbe::Envelope::dropHiddenLines()
{
    std::ranges::sort(lines, [](Line const& a, Line const& b) {
        return a.units < b.units || (a.units == b.units && a.points < b.points);
    });
    std::vector<Line> shown;
    std::vector<double> starts;
    for (Line const& line : lines) {
        double start = 0;
        while (!shown.empty()) {
            Line const& last = shown.back();
            start = last.units == line.units ? 0 : (last.points - line.points) / (line.units - last.units);
            if (start > starts.back())
                break;
            shown.pop_back();
            starts.pop_back();
            start = 0;
        }
        shown.push_back(line);
        starts.push_back(start);
    }
    lines = std::move(shown);
}

// Where lines cross, the one that was highest before.
ImageRangeProbe::Line const& ImageRangeProbe::Envelope::highestAt(double scale) const
{
    const auto isLower = [scale](Line const& a, Line const& b) {
        const double one = a.at(scale), other = b.at(scale);
        return one < other || (one == other && a.units > b.units);
    };
    return *std::ranges::max_element(lines, isLower);
}

ImageRangeProbe::Line const& ImageRangeProbe::Envelope::steepest() const
{
    return *std::ranges::max_element(lines, [](Line const& a, Line const& b) {
        return a.units < b.units || (a.units == b.units && a.points < b.points);
    });
}

ImageRangeProbe::Line ImageRangeProbe::endOf(ImageRangeRequest const& request, double place,
                                             ImageRangeRequest::End const& end)
{
    return {place, end.isPadded ? end.padding * along(request.axis, request.printersPoint) : 0};
}

ImageRangeProbe::ImageRangeProbe(ImageRangeRequest const& request)
    : request(request), above(endOf(request, request.range[std::size_t(request.axis)].max, request.high)),
      below(endOf(request, -request.range[std::size_t(request.axis)].min, request.low))
{
    setIsContent(true);
}

void ImageRangeProbe::setIsContent(bool newIsContent)
{
    isContent = newIsContent;
    countsLow = !request.low.isPadded && (request.low.isOpen || !isContent);
    countsHigh = !request.high.isPadded && (request.high.isOpen || !isContent);
}

bool ImageRangeProbe::isInRange(double place) const
{
    PlotInterval const& range = request.range[std::size_t(request.axis)];
    return !isContent || (place >= range.min && place <= range.max);
}

bool ImageRangeProbe::takesPart(FloatPoint const& plain) const
{
    FloatPoint place;
    transform.mapPoint(plain, place);
    return isInRange(along(request.axis, place));
}

void ImageRangeProbe::addPlace(FloatPoint const& plain, FloatPoint const& offset, LengthValue const& around)
{
    FloatPoint place, way;
    transform.mapPoint(plain, place);
    // Ways in points turn with a transformation, and keep their length.
    Transform2D turned = transform;
    turned.normalizeAxes();
    turned.mapVector(offset, way);

    const double point = along(request.axis, request.printersPoint);
    const double units = around.user + around.scaled * request.unitsPerWidth;
    const double points = around.points * point + around.scaled * request.pointsPerWidth;
    const double u = along(request.axis, place), a = along(request.axis, way) * point;
    if (countsHigh)
        above.add({u + units, a + points});
    if (countsLow)
        below.add({units - u, points - a});
}

bool ImageRangeProbe::findPlace(GraphicCoordinate const& point, FloatPoint& plain, FloatPoint& offset) const
{
    // What is placed in the picture does not change how large that is.
    if (point.has(CoordinatePart::ImageScaled))
        return false;
    plain = {request.range[0].min, request.range[1].min};
    if (HasPlainPlace(point)) {
        plain = {point.plain[0], point.plain[1]};
        if (!takesPart(plain))
            return false;
    }
    if (point.has(CoordinatePart::Scaled)) {
        plain.x += point.scaled[0] * request.range[0].length();
        plain.y += point.scaled[1] * request.range[1].length();
    }
    const bool hasOffset = point.has(CoordinatePart::Offset);
    offset = hasOffset ? FloatPoint{point.offset[0], point.offset[1]} : FloatPoint();
    return true;
}

void ImageRangeProbe::addPoint(GraphicCoordinate const& point, LengthValue const& around)
{
    FloatPoint plain, offset;
    if (findPlace(point, plain, offset))
        addPlace(plain, offset, around);
}

void ImageRangeProbe::addPoints(CoordinateArray const& points, LengthValue const& around)
{
    if (FloatRect const* const bounds = transform.keepsAxes() ? points.plainBounds() : nullptr) {
        const FloatPoint ends[] = {{bounds->left, bounds->bottom}, {bounds->right, bounds->top}};
        if (takesPart(ends[0]) && takesPart(ends[1])) {
            addPlace(ends[0], {}, around);
            addPlace(ends[1], {}, around);
            return;
        }
    }
    // Of those that only have a place in the plot, the outermost ones say all.
    constexpr double unset = std::numeric_limits<double>::infinity();
    FloatPoint lowest, highest;
    double least = unset, most = -unset;
    points.forEachPoint([&](GraphicCoordinate const& point, int) {
        if (point.parts > std::uint8_t(CoordinatePart::Plain))
            return addPoint(point, around);
        const FloatPoint plain = {point.plain[0], point.plain[1]};
        FloatPoint place;
        transform.mapPoint(plain, place);
        const double value = along(request.axis, place);
        if (!isInRange(value))
            return;
        if (value < least) {
            least = value;
            lowest = plain;
        }
        if (value > most) {
            most = value;
            highest = plain;
        }
    });
    if (least > most)
        return;
    addPlace(lowest, {}, around);
    addPlace(highest, {}, around);
}

// The length grows ever faster with the scale. So from a scale that is too large, each step along the line
// that holds there comes closer, and the last one meets it.
ImageRangeProbe::Fit ImageRangeProbe::fitToLength(double length) const
{
    length = std::max(length, 1.0);
    const double leastScale = LeastScaleOf(request.range[std::size_t(request.axis)]);
    const auto meeting = [length](Line const& high, Line const& low) {
        const double units = high.units + low.units;
        return units > 0 ? (length - high.points - low.points) / units : 0;
    };
    double scale = meeting(above.steepest(), below.steepest());
    while (scale > leastScale) {
        Line const &high = above.highestAt(scale), &low = below.highestAt(scale);
        const double next = meeting(high, low);
        if (!(next < scale))
            return {scale, low.at(scale), length};
        scale = next;
    }
    // What has a size of its own is wider than that.
    const double low = below.highestAt(0).points, room = above.highestAt(0).points + low;
    return {leastScale, room > 0 ? low * length / room : 0, length};
}

ImageRangeProbe::Fit ImageRangeProbe::fitToScale(double scale) const
{
    const double low = below.highestAt(scale).at(scale), high = above.highestAt(scale).at(scale);
    return {scale, low, low + high};
}
