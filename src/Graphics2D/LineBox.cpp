#include "Graphics2D/LineBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics/ShapeVisitor.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

BoxSlot LineBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    BoxSlot box = CreateBox(BoxTypeNumber::LineBox, {});
    static_cast<LineBox&>(*box).setCoordinates(arguments.readExpr());
    return box;
}

void LineBox::setCoordinates(ExprRef expression)
{
    points.setWritten(std::move(expression));
    recomputeFlags();
    set(BoxMark::NeedsFormat);
}

void LineBox::update(FormatFrame& frame)
{
    points.update(*this, frame.info());
}

// A point without a place divides the line.
void LineBox::shape(DrawingWorld const& world, ShapeVisitor& visitor) const
{
    std::vector<FloatPoint> line;
    const auto end = [&] {
        if (!line.empty())
            visitor.line(line, false, ShapePart::Line);
        line.clear();
    };
    for (int list = 0; list < points.listCount(); ++list) {
        points.forEachPointOf(list, [&](GraphCoordinate const& point) {
            const FloatPoint place = world.PointToScreen(point);
            if (std::isfinite(place.x) && std::isfinite(place.y))
                line.push_back(place);
            else
                end();
        });
        end();
    }
}

void LineBox::findPlotRange(PlotRangeProbe& probe) const
{
    probe.addPoints(points);
}

void LineBox::findImageRange(ImageRangeProbe& probe) const
{
    LengthValue half = GetStyleLengthCoefficients(cstyle, CellStyleCommand::Thickness);
    half = {half.points / 2, half.scaled / 2, half.user / 2};
    probe.addPoints(points, half);
}

std::vector<ExprRef> LineBox::writtenArguments() const
{
    return {points.written()};
}
