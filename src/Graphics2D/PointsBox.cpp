#include "Graphics2D/PointsBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Graphics/Ranges/ImageRange.h"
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
    recomputeFlags();
    set(BoxMark::NeedsFormat);
}

void PointsBox::update(FormatFrame& frame)
{
    points.update(*this, frame.info(), PointNumbers::Lists);
}

void PointsBox::forEachRun(DrawingWorld const& world,
                           std::function<void(std::span<FloatPoint const>)> const& function) const
{
    std::vector<FloatPoint> run;
    const auto end = [&] {
        if (!run.empty())
            function(run);
        run.clear();
    };
    const auto add = [&](FloatPoint const& place) {
        constexpr double most = std::numeric_limits<double>::max();
        if (std::abs(place.x) <= most && std::abs(place.y) <= most)
            run.push_back(place);
        else
            end();
    };
    // Plain numbers can be many.
    const std::span<double const> plain = points.packedReals();
    const Transform2D toScreen = world.frame().kind(CoordinateKind::Plain);
    for (int list = 0; list < points.listCount(); ++list) {
        if (plain.empty()) {
            points.forEachPointOf(list,
                                  [&](GraphCoordinate const& point) { add(world.PointToScreen(point)); });
        } else {
            const std::size_t first = std::size_t(points.start(list));
            const std::size_t count = std::size_t(points.pointCount(list));
            run.reserve(count);
            for (double const* next = plain.data() + 2 * first; next != plain.data() + 2 * (first + count);
                 next += 2) {
                FloatPoint place;
                toScreen.mapXY(next[0], next[1], place.x, place.y);
                add(place);
            }
        }
        end();
    }
}

void PointsBox::findPlotRange(PlotRangeProbe& probe) const
{
    probe.addPoints(points);
}

void PointsBox::findImageRange(ImageRangeProbe& probe) const
{
    LengthValue half = GetStyleLengthCoefficients(cstyle, lengthAround());
    half = {half.points / 2, half.scaled / 2, half.user / 2};
    probe.addPoints(points, half);
}

std::vector<ExprRef> PointsBox::writtenArguments() const
{
    return {points.written()};
}
