#include "Graphics3D/Decorations/Axes3DBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxWalks.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/AxisTicks.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/Decorations/ResolvedOptions.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/Primitives/Text3DBox.h"

#include <algorithm>
#include <functional>

namespace {

constexpr int mostMajorTicks = 5;
// Parts of the picture's width.
constexpr double labelDistance = 0.0125, axisLabelDistance = 0.0625;

ExprRef toList(Vector3 const& place)
{
    return MakeListExpr({place.x, place.y, place.z});
}

ExprRef listOrNothing(std::vector<ExprRef> const& pieces)
{
    return pieces.empty() ? nullptr : MakeListExpr(std::span(pieces));
}

// The pieces of one axis, as boxes in space.
class AxisMaker
{
public:
    AxisMaker(Graphics3DBox const& graphic, AxisEdge const& edge)
        : graphic(graphic), camera(graphic.camera()), edge(edge)
    {}

    // Then ticks would lie on one another.
    bool isSeenFromEnd() const;
    ExprRef line() const { return makeLine(edge.at(camera, 0), edge.at(camera, 1)); }
    ExprRef marks(std::vector<Tick> const& ticks) const;
    ExprRef tickLabels(std::vector<Tick> const& ticks) const;
    // Beyond the labels of the ticks.
    ExprRef label(ExprRef text, std::vector<Tick> const& ticks) const
    {
        return makeText(0.5, std::max(axisLabelDistance, labelDistance + roomForLabels(ticks)),
                        std::move(text));
    }

private:
    double partOf(Tick const& tick) const
    {
        PlotInterval const& range = graphic.plotRange()[std::size_t(edge.axis)];
        return (tick.place - range.min) / range.length();
    }
    ExprRef makeLine(Vector3 const& from, Vector3 const& to) const
    {
        PlotBox const& box = camera.plotBox();
        return MakeFunctionExpr("Line3DBox", MakeListExpr(toList(box.toPlot(from)), toList(box.toPlot(to))));
    }
    ExprRef makeText(double part, double distance, ExprRef text) const;
    double markLength(bool isMajor) const;
    FloatPoint outward() const;
    double roomForLabels(std::vector<Tick> const& ticks) const;

    Graphics3DBox const& graphic;
    Camera const& camera;
    AxisEdge const& edge;
};

bool AxisMaker::isSeenFromEnd() const
{
    constexpr double least = 0.02; // of the picture's width
    FloatRect const& image = camera.imageRange();
    const Vector3 way =
        camera.fullMatrix().mapPoint(edge.at(camera, 1)) - camera.fullMatrix().mapPoint(edge.at(camera, 0));
    return std::hypot(way.x, way.y) < least * (image.right - image.left);
}

// Ticks grow with the picture, within reason. In box units.
double AxisMaker::markLength(bool isMajor) const
{
    FloatPoint const& picture = graphic.expectedPlot();
    const double points = 2 * std::clamp(0.01 * std::sqrt(picture.x * picture.y), 2.0, 4.0);
    // The axis that is seen least from its end tells how large a unit shows.
    double unit = 0;
    for (int axis = 0; axis < 3; ++axis) {
        Vector3 ends[2] = {camera.viewCenter(), camera.viewCenter()};
        ends[0][axis] -= 0.05;
        ends[1][axis] += 0.05;
        const Vector3 way = camera.fullMatrix().mapPoint(ends[1]) - camera.fullMatrix().mapPoint(ends[0]);
        unit = std::max(unit, std::hypot(way.x, way.y) * 10);
    }
    FloatRect const& image = camera.imageRange();
    const double shown = unit * picture.x / (image.right - image.left);
    constexpr double most = 0.1;
    return shown > 0 ? std::min((isMajor ? points : 0.6 * points) / shown, most) : 0;
}

ExprRef AxisMaker::marks(std::vector<Tick> const& ticks) const
{
    const double major = markLength(true), minor = markLength(false);
    const int across = edge.tickAxis;
    const double inward = edge.isAtMost[std::size_t(across)] ? -1 : 1;
    // Lengths that are given are parts of half the box.
    const double whole = 2 * camera.plotBox().ratios[across];
    std::vector<ExprRef> lines;
    for (Tick const& tick : ticks) {
        if (tick.hasOwnLength && tick.inward == 0 && tick.outward == 0)
            continue;
        Vector3 start = edge.at(camera, partOf(tick)), end = start;
        if (tick.hasOwnLength)
            start[across] -= inward * tick.outward * whole;
        end[across] += inward * (tick.hasOwnLength ? tick.inward * whole : tick.isMajor ? major : minor);
        lines.push_back(WithDirectives(tick.directives.get(), makeLine(start, end)));
    }
    return listOrNothing(lines);
}

ExprRef AxisMaker::tickLabels(std::vector<Tick> const& ticks) const
{
    std::vector<ExprRef> texts;
    for (Tick const& tick : ticks)
        if (tick.label)
            if (ExprRef text = makeText(partOf(tick), labelDistance, tick.label))
                texts.push_back(std::move(text));
    return listOrNothing(texts);
}

// About as much as they take away from the edge, as a part of the picture's width.
double AxisMaker::roomForLabels(std::vector<Tick> const& ticks) const
{
    constexpr double lineHeight = 12, gap = 3; // points
    constexpr double leastPart = 0.8;          // that the texts around leave the picture
    double width = 0;
    for (Tick const& tick : ticks)
        if (tick.label)
            width = std::max(width, ExpectedWidth(*tick.label));
    if (width == 0)
        return 0;
    const FloatPoint way = outward();
    const double room = std::abs(way.x) * width + std::abs(way.y) * lineHeight + gap;
    return room / std::max(leastPart * graphic.expectedPlot().x, 1.0);
}

// Across the edge in the picture and away from the box, of length 1.
FloatPoint AxisMaker::outward() const
{
    const Vector3 along =
        camera.fullMatrix().mapPoint(edge.at(camera, 1)) - camera.fullMatrix().mapPoint(edge.at(camera, 0));
    const double length = std::hypot(along.x, along.y);
    if (!(length > 0))
        return {-edge.tickWay.x, -edge.tickWay.y};
    const FloatPoint across = {-along.y / length, along.x / length};
    const bool isInward = across.x * edge.tickWay.x + across.y * edge.tickWay.y > 0;
    return isInward ? FloatPoint{-across.x, -across.y} : across;
}

// The corner of the text that is turned to the edge stands there, or the middle of a side that runs along it.
ExprRef AxisMaker::makeText(double part, double distance, ExprRef text) const
{
    Vector3 place = camera.fullMatrix().mapPoint(edge.at(camera, part));
    FloatRect const& image = camera.imageRange();
    const double width = image.right - image.left;
    const FloatPoint way = outward();
    place.x += distance * width * way.x;
    place.y += distance * width * way.y;
    Matrix4 fromPicture = camera.fullMatrix();
    if (!fromPicture.invert())
        return nullptr;
    const auto side = [](double slant) {
        constexpr double steepness = 4;
        return std::clamp(-steepness * slant, -1.0, 1.0);
    };
    return MakeFunctionExpr("Text3DBox", std::move(text),
                            toList(camera.plotBox().toPlot(fromPicture.mapPoint(place))),
                            MakeListExpr({side(way.x), side(way.y)}));
}

}

void Axes3DBox::makeContent(GraphicRoot const& root, FormatPass& info)
{
    auto const& graphic = static_cast<Graphics3DBox const&>(root);
    std::uint8_t const* const shown = graphic.option(GraphicOption::Axes).boolValues();
    ExprObject const* const places = graphic.option(Graphic3DOption::AxesEdge).display();
    ExprObject const* const labels = graphic.option(GraphicOption::AxesLabel).display();
    ExprObject const* const method = graphic.methodValue("AxesDuringInteraction");
    const std::string_view whileMoving = method && method->isString() ? method->text() : "Lock";
    const bool isHidden = graphic.isBeingMoved() && whileMoving == "Hide";
    const bool isAnyAsked = std::any_of(shown, shown + 3, [](std::uint8_t axis) { return axis != 0; });
    if (isHidden || !isAnyAsked)
        return setContent(nullptr, info);

    const ExprRef ticks = ResolvedTicks(graphic, GraphicOption::Ticks, info);
    std::vector<BoxSlot> axes;
    for (int axis = 0; axis < 3; ++axis) {
        std::optional<AxisEdge>& edge = boxEdges[std::size_t(axis)];
        ExprObject const* const place = places->isListOf(3) ? places->part(axis + 1) : places;
        Camera const& camera = graphic.camera();
        if (!shown[axis] || place == BuiltinSymbol(Symbol::None))
            edge.reset();
        else if (place->isVector(2))
            edge = FindAxisEdge(camera, axis, place->partReal(1), place->partReal(2));
        else if (edge && graphic.isBeingMoved() && whileMoving != "ContinuousUpdate")
            TurnTicks(camera, *edge);
        else
            edge = ChooseAxisEdge(camera, axis);

        std::array<ExprRef, AxisPartCount> parts;
        if (edge) {
            const AxisMaker maker(graphic, *edge);
            parts[std::size_t(AxisPart::Line)] = maker.line();
            PlotInterval const& range = graphic.plotRange()[std::size_t(axis)];
            ExprObject const* const setting = TicksOfAxis(ticks.get(), axis);
            const bool hasMarks = setting != BuiltinSymbol(Symbol::None) && !maker.isSeenFromEnd();
            areAutomatic[std::size_t(axis)] = IsAutomaticSetting(setting);
            const std::vector<Tick> marks = !hasMarks ? std::vector<Tick>()
                                            : IsAutomaticSetting(setting)
                                                ? AutomaticTicks(range, mostMajorTicks)
                                                : ReadTicks(setting, range);
            parts[std::size_t(AxisPart::Marks)] = maker.marks(marks);
            parts[std::size_t(AxisPart::TickLabels)] = maker.tickLabels(marks);
            if (ExprObject const* const label = LabelOfAxis(labels, axis, 3);
                label != BuiltinSymbol(Symbol::None))
                parts[std::size_t(AxisPart::Label)] = maker.label(label, marks);
        }
        axes.push_back(MakeLine(parts,
                                {graphic.option(GraphicOption::DefaultAxesStyle),
                                 graphic.option(GraphicOption::AxesStyle),
                                 graphic.option(GraphicOption::DefaultTicksStyle),
                                 graphic.option(GraphicOption::TicksStyle), axis},
                                graphic));
    }
    setContent(CreateBox(BoxTypeNumber::List3DBox, axes), info);
}

static void forEachText(Box& content, std::function<void(Text3DBox&)> const& function)
{
    const std::function<void(GraphicElement&)> visit = [&](GraphicElement& piece) {
        if (piece.is(BoxTypeNumber::Text3DBox))
            function(static_cast<Text3DBox&>(piece));
        else
            ForEachElementIn(piece, visit);
    };
    VisitElements(content, visit);
}

// A title goes above all texts.
void Axes3DBox::measureTicks(PlotMargins& edges)
{
    auto const& graphic = static_cast<Graphics3DBox const&>(*parent);
    FloatRect const& image = graphic.camera().imageRange();
    const double scale = graphic.expectedPlot().x / (image.right - image.left);
    forEachText(*child(), [&](Text3DBox const& text) {
        edges[Top] = std::max(edges[Top], text.reachAbove(image.top, scale));
    });
}

// Where axes meet, or one is seen from its end, values would run into one another: the later ones stay away.
void Axes3DBox::place(FormatPass& info)
{
    GraphicDecoration::place(info);
    std::vector<Rect> taken;
    const auto take = [&taken](Text3DBox const& text) { taken.push_back(text.boundingRect()); };
    for (int axis = 0; axis < 3; ++axis)
        if (Box* const label = PartOfLine(*child(), axis, AxisPart::Label))
            forEachText(*label, take);
    for (int axis = 0; axis < 3; ++axis)
        if (Box* const labels = PartOfLine(*child(), axis, AxisPart::TickLabels))
            forEachText(*labels, [&](Text3DBox& text) {
                const Rect rect = text.boundingRect();
                text.setHidden(areAutomatic[std::size_t(axis)] &&
                               std::ranges::any_of(
                                   taken, [&](Rect const& other) { return AreOverlapping(rect, other); }));
                if (!text.isHidden())
                    take(text);
            });
}

bool Axes3DBox::draw(int, int, int, DrawingWalk& data)
{
    drawAxes(data, false);
    return false;
}

void Axes3DBox::drawAxes(DrawingWalk& data, bool areInFront)
{
    if (isEmpty())
        return;
    Camera const& camera = static_cast<Graphics3DBox const&>(*parent).camera();
    for (int axis = 0; axis < child()->childCount(); ++axis)
        if (std::optional<AxisEdge> const& edge = boxEdges[std::size_t(axis)];
            edge && edge->isInFront(camera) == areInFront)
            data.visit(*child()->child(axis), 0, 0, 0);
}
