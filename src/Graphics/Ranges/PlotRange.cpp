#include "Graphics/Ranges/PlotRange.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ExprObject.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/GraphicsMessages.h"
#include "Options/OptionValue.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

namespace {

constexpr double Farthest = 1e300;

PlotRangePadding readPadding(ExprObject const* value)
{
    if (value == BuiltinSymbol(Symbol::None))
        return {PlotRangePadding::None};
    const bool isScaled = value->isCallOf(Symbol::Scaled, 1);
    ExprObject const* const number = isScaled ? value->part(1) : value;
    if (number->fitsMachineNumber())
        return {isScaled ? PlotRangePadding::Scaled : PlotRangePadding::Absolute, number->realValue()};
    if (value != BuiltinSymbol(Symbol::Automatic))
        ReportAboutExpression(TextResource::GEBadPlotRangePadding, value);
    return {};
}

// The middle of the data and as much on both sides as it is wide: what lies far out does not squeeze the
// rest. A range that begins close to 0 begins there.
PlotInterval automaticRange(std::vector<double>& values)
{
    if (values.empty())
        return {0, 1};
    const std::size_t count = values.size(), outer = std::size_t(0.175 * double(count));
    const auto [least, most] = std::ranges::minmax(values);
    PlotInterval range = {least, most};
    if (outer > 1 && count - 2 * outer > 1) {
        const auto valueAt = [&](std::size_t place) {
            const auto found = values.begin() + std::ptrdiff_t(place);
            std::nth_element(values.begin(), found, values.end());
            return *found;
        };
        const double low = valueAt(outer), high = valueAt(count - outer - 1), middle = high - low;
        if (middle <= 0)
            return range;
        if (least < low - 2.5 * middle)
            range.min = low - 1.5 * middle;
        if (most > high + 2.5 * middle)
            range.max = high + 1.5 * middle;
    }
    const double nearby = 0.2 * range.length();
    if (range.min > 0 && range.min < nearby)
        range.min = 0;
    else if (range.max < 0 && -range.max < nearby)
        range.max = 0;
    return range;
}

void widenWhereEmpty(PlotInterval& range)
{
    if (range.min > range.max)
        range.min = range.max = range.min / 2 + range.max / 2;
    if (range.min != range.max) {
        constexpr double leastPart = 0x1p-43;
        const double middle = range.min / 2 + range.max / 2;
        if (middle == 0 || std::abs((range.max - range.min) / middle) >= leastPart)
            return;
    }
    const double place = range.min;
    range = place < 0   ? PlotInterval{2 * place, 0}
            : place > 0 ? PlotInterval{0, 2 * range.max}
                        : PlotInterval{-1, 1};
}

struct Room
{
    double amount = 0;
    bool isScaled = false;

    double in(double length) const { return isScaled ? amount * length : amount; }
};

Room roomFor(PlotRangePadding const& padding, PlotRangeEnd const& end)
{
    constexpr double usual = 0.02;
    switch (padding.kind) {
    case PlotRangePadding::None:
        return {};
    case PlotRangePadding::Automatic:
        return end.followsContent() ? Room{usual, true} : Room{};
    case PlotRangePadding::Absolute:
        return {padding.amount, false};
    case PlotRangePadding::Scaled:
        return {padding.amount, true};
    }
    return {};
}

// Parts of what shows with all of its padding become amounts.
void settle(Room& low, Room& high, double length)
{
    const double parts = (low.isScaled ? low.amount : 0) + (high.isScaled ? high.amount : 0);
    const double given = (low.isScaled ? 0 : low.amount) + (high.isScaled ? 0 : high.amount);
    const double shown = parts < 1 ? (length + given) / (1 - parts) : 2 * Farthest;
    for (Room* const room : {&low, &high})
        if (room->isScaled)
            *room = {room->amount * shown, false};
}

}

PlotRangeEnd PlotRangeEndFrom(double setting)
{
    if (setting == OptionCode::Automatic)
        return {PlotRangeEnd::Automatic};
    return setting == OptionCode::All || setting == PlotRangeName::Full
               ? PlotRangeEnd{}
               : PlotRangeEnd{PlotRangeEnd::Fixed, setting};
}

void ReadPlotRangePadding(ExprObject const* option, PlotRangeRequest& request)
{
    for (int i = 0; i < int(request.axes.size()); ++i) {
        PlotRangeRequest::Axis& axis = request.axes[std::size_t(i)];
        ExprObject const* const sides = option->isList() ? option->part(i + 1) : option;
        const auto side = [sides](int which) {
            ExprObject const* const value = sides && sides->isList() ? sides->part(which) : sides;
            return value ? readPadding(value) : PlotRangePadding();
        };
        axis.lowPadding = side(1);
        axis.highPadding = side(2);
    }
}

PlotRangeProbe::PlotRangeProbe(PlotRangeRequest const& request) : request(request)
{
    constexpr double unset = std::numeric_limits<double>::infinity();
    axes.fill({unset, -unset, {}});
}

void PlotRangeProbe::add(std::size_t which, double value)
{
    if (!std::isfinite(value))
        return;
    PlotRangeRequest::Axis const& asked = request.axes[which];
    Axis& axis = axes[which];
    axis.least = std::min(axis.least, value);
    axis.most = std::max(axis.most, value);
    if (asked.low.kind == PlotRangeEnd::Automatic || asked.high.kind == PlotRangeEnd::Automatic)
        axis.samples.push_back(value);
}

void PlotRangeProbe::addPoint(double x, double y)
{
    transform.mapXY(x, y, x, y);
    add(0, x);
    add(1, y);
}

void PlotRangeProbe::addPoint(double x, double y, double z)
{
    add(0, x);
    add(1, y);
    add(2, z);
}

// Without points far out to be found, the outermost ones say all.
bool PlotRangeProbe::needsEachPoint() const
{
    const auto isAutomatic = [](PlotRangeRequest::Axis const& axis) {
        return axis.low.kind == PlotRangeEnd::Automatic || axis.high.kind == PlotRangeEnd::Automatic;
    };
    return !transform.keepsAxes() || std::ranges::any_of(request.axes, isAutomatic);
}

void PlotRangeProbe::addPoints(CoordinateArray const& points)
{
    if (FloatRect const* const bounds = points.plainBounds(); bounds && !needsEachPoint()) {
        addPoint(bounds->left, bounds->bottom);
        addPoint(bounds->right, bounds->top);
        return;
    }
    points.forEachPoint([this](GraphicCoordinate const& point, int) {
        if (!HasPlainPlace(point))
            return;
        if (point.dimension == 3)
            addPoint(point.plain[0], point.plain[1], point.plain[2]);
        else
            addPoint(point.plain[0], point.plain[1]);
    });
}

namespace {

PlotRangeEnd const& other(PlotRangeRequest::Axis const& axis, PlotRangeEnd const& end)
{
    return &end == &axis.low ? axis.high : axis.low;
}

bool isPoint(PlotInterval const& range)
{
    return range.min == range.max;
}

}

PlotInterval PlotRangeProbe::covered(PlotRangeRequest::Axis const& asked, Axis& found) const
{
    const bool isEmpty = found.least > found.most;
    const bool hasAutomatic =
        !found.samples.empty() || (isEmpty && (asked.low.kind == PlotRangeEnd::Automatic ||
                                               asked.high.kind == PlotRangeEnd::Automatic));
    const PlotInterval automatic = hasAutomatic ? automaticRange(found.samples) : PlotInterval();
    const auto at = [&](PlotRangeEnd const& end, double outermost, double estimate) {
        if (end.kind == PlotRangeEnd::Fixed)
            return end.value;
        if (end.kind == PlotRangeEnd::Automatic)
            return estimate;
        if (!isEmpty)
            return outermost;
        PlotRangeEnd const& opposite = other(asked, end);
        return opposite.kind == PlotRangeEnd::Fixed ? opposite.value : 0;
    };
    return {std::clamp(at(asked.low, found.least, automatic.min), -Farthest, Farthest),
            std::clamp(at(asked.high, found.most, automatic.max), -Farthest, Farthest)};
}

PlotRange PlotRangeProbe::range()
{
    PlotRange shown;
    const std::size_t count = std::size_t(request.dimension);
    for (std::size_t i = 0; i < count; ++i)
        shown[i] = covered(request.axes[i], axes[i]);

    // A single point stands in the middle of a square.
    const bool isSquare = count == 2 && request.aspectRatio == 0 && isPoint(shown[0]) && isPoint(shown[1]) &&
                          axes[0].samples.empty() && axes[1].samples.empty();
    if (isSquare) {
        const double half = std::max(std::abs(shown[0].min), std::abs(shown[1].min)) / 2;
        for (PlotInterval& axis : std::span(shown).first(2))
            axis = {axis.min - half, axis.max + half};
    }
    for (std::size_t i = 0; i < count; ++i) {
        PlotRangeRequest::Axis const& asked = request.axes[i];
        widenWhereEmpty(shown[i]);
        if (asked.showsOrigin && asked.low.followsContent())
            shown[i].min = std::min(shown[i].min, asked.origin);
        if (asked.showsOrigin && asked.high.followsContent())
            shown[i].max = std::max(shown[i].max, asked.origin);
    }
    addPadding(std::span(shown).first(count));
    return shown;
}

void PlotRangeProbe::addPadding(std::span<PlotInterval> shown) const
{
    double width = 0, widthPadding = 0; // of the first axis, and half of what it gets
    for (std::size_t i = 0; i < shown.size(); ++i) {
        PlotRangeRequest::Axis const& asked = request.axes[i];
        Room low = roomFor(asked.lowPadding, asked.low), high = roomFor(asked.highPadding, asked.high);
        const double length = shown[i].length();
        if (i == 0) {
            width = length;
            widthPadding = (low.in(length) + high.in(length)) / 2;
        }
        // What the program chooses is equal on all sides of the picture.
        if (i == 1 && shown.size() == 2 && widthPadding != 0) {
            const double height = request.aspectRatio * (width + 2 * widthPadding) - 2 * widthPadding;
            const double amount = request.aspectRatio == 0 ? widthPadding : widthPadding / height * length;
            const auto adapt = [amount](Room& room, PlotRangePadding const& padding,
                                        PlotRangeEnd const& end) {
                if (end.followsContent() && padding.kind == PlotRangePadding::Automatic && amount > 0)
                    room = {amount, false};
            };
            adapt(low, asked.lowPadding, asked.low);
            adapt(high, asked.highPadding, asked.high);
        }
        settle(low, high, length);
        shown[i] = {std::clamp(shown[i].min - low.amount, -Farthest, Farthest),
                    std::clamp(shown[i].max + high.amount, -Farthest, Farthest)};
        widenWhereEmpty(shown[i]);
    }
}
