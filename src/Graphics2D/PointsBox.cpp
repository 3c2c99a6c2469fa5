#include "Graphics2D/PointsBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics/ShapeVisitor.h"
#include "Options/CellStyle.h"

#include <cmath>
#include <limits>

BoxSlot PointsBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    ExprRef coordinates = arguments.readExpr();
    arguments.requireOnlyRules();
    BoxSlot box = CreateBox(arguments.type().number, {}, arguments.readOptions());
    static_cast<PointsBox&>(*box).setCoordinates(std::move(coordinates));
    return box;
}

void PointsBox::setCoordinates(ExprRef expression)
{
    points.setWritten(std::move(expression));
    recomputeMarks();
    set(BoxMark::NeedsFormat);
}

void PointsBox::setUnfinished(bool isOn)
{
    unfinished.isOn = isOn;
    invalidateFormat();
}

void PointsBox::update(FormatFrame& frame)
{
    points.update(*this, frame.info(), PointNumbers::Lists);
}

namespace {

// Fewer cost nothing.
constexpr int ManyPoints = 10'000;

// Of points that follow one another in a column only the first, lowest, highest and last show.
class ColumnThinner
{
public:
    ColumnThinner(double width, std::vector<FloatPoint>& line) : columnsPerPoint(1 / width), line(line) {}

    void add(FloatPoint const& point)
    {
        const double at = std::floor(point.x * columnsPerPoint);
        if (count == 0 || at != column) {
            finish();
            column = at;
            low = high = first = point;
            lowPlace = highPlace = 0;
        } else if (point.y < low.y) {
            low = point;
            lowPlace = count;
        } else if (point.y > high.y) {
            high = point;
            highPlace = count;
        }
        last = point;
        ++count;
    }
    void finish()
    {
        if (count == 0)
            return;
        line.push_back(first);
        const bool isLowFirst = lowPlace < highPlace;
        for (const auto& [point, place] : {std::pair(isLowFirst ? low : high, std::min(lowPlace, highPlace)),
                                           std::pair(isLowFirst ? high : low, std::max(lowPlace, highPlace))})
            if (place > 0 && place + 1 < count)
                line.push_back(point);
        if (count > 1)
            line.push_back(last);
        count = 0;
    }

private:
    double const columnsPerPoint;
    std::vector<FloatPoint>& line;
    double column = 0;
    int count = 0, lowPlace = 0, highPlace = 0;
    FloatPoint first, low, high, last;
};

bool isFinite(FloatPoint const& point)
{
    constexpr double most = std::numeric_limits<double>::max();
    return std::abs(point.x) <= most && std::abs(point.y) <= most;
}

}

void PointsBox::forEachRun(CoordinateFrames const& frames, double finest,
                           std::function<void(std::span<FloatPoint const>)> const& function) const
{
    const std::span<double const> plain = points.packedReals();
    const Transform2D toScreen = frames.frame().kind(CoordinateKind::Plain);
    const auto placeOf = [&toScreen](double x, double y) {
        FloatPoint place;
        toScreen.mapXY(x, y, place.x, place.y);
        return place;
    };
    if (FloatRect const* const bounds = points.plainBounds();
        bounds && finest == ShapeVisitor::OnlyBounds && toScreen.keepsAxes()) {
        const FloatPoint corners[] = {placeOf(bounds->left, bounds->bottom),
                                      placeOf(bounds->right, bounds->top)};
        if (isFinite(corners[0]) && isFinite(corners[1]))
            return function(corners);
    }
    std::vector<FloatPoint> run;
    const auto end = [&] {
        if (!run.empty())
            function(run);
        run.clear();
    };
    for (int list = 0; list < points.listCount(); ++list) {
        const int count = points.pointCount(list);
        const bool isThinned = count > ManyPoints && finest > 0 && finest != ShapeVisitor::OnlyBounds;
        ColumnThinner thinner(isThinned ? finest : 1, run);
        const auto add = [&](FloatPoint const& place) {
            if (!isFinite(place)) {
                thinner.finish();
                end();
            } else if (isThinned) {
                thinner.add(place);
            } else {
                run.push_back(place);
            }
        };
        if (plain.empty()) {
            points.forEachPointOf(list,
                                  [&](GraphicCoordinate const& point) { add(frames.pointToDrawing(point)); });
        } else {
            if (!isThinned)
                run.reserve(std::size_t(count));
            double const* next = plain.data() + 2 * std::size_t(points.start(list));
            for (int i = 0; i < count; ++i, next += 2)
                add(placeOf(next[0], next[1]));
        }
        thinner.finish();
        end();
    }
}

void PointsBox::findPlotRange(PlotRangeProbe& probe) const
{
    if (!isUnfinished())
        probe.addPoints(points);
}

void PointsBox::findImageRange(ImageRangeProbe& probe) const
{
    if (isUnfinished())
        return;
    LengthValue half = GetStyleLengthCoefficients(resolvedStyle, lengthAround());
    half = {half.points / 2, half.scaled / 2, half.user / 2};
    probe.addPoints(points, half);
}

bool PointsBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return !isUnfinished() && PrimitiveBox::draw(x, y, position, data);
}

std::vector<ExprRef> PointsBox::writtenArguments() const
{
    return {points.written()};
}
