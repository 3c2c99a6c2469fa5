#include "Graphics2D/PointsBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Options/CellStyle.h"

#include <cmath>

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
    for (int list = 0; list < points.listCount(); ++list) {
        points.forEachPointOf(list, [&](GraphCoordinate const& point) {
            const FloatPoint place = world.PointToScreen(point);
            if (std::isfinite(place.x) && std::isfinite(place.y))
                run.push_back(place);
            else
                end();
        });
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
