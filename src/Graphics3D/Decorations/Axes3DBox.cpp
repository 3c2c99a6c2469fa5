#include "Graphics3D/Decorations/Axes3DBox.h"

#include "Boxes/BoxExpressions.h"
#include "Controls/TickSpacing.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics3D/Decorations/AxesEdges.h"
#include "Graphics3D/Graphics3DBox.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr int mostMajorTicks = 6;
// Parts of the picture's width, and of the box.
constexpr double labelDistance = 0.0125, axisLabelDistance = 0.0625;
constexpr double majorLength = 0.02, minorLength = 0.012;

struct Tick
{
    double value = 0;
    ExprRef label; // null for a minor one
};

ExprRef numberText(double value)
{
    char text[32];
    std::snprintf(text, sizeof text, "%.6g", value);
    return MakeStringExpr(text);
}

std::vector<Tick> automaticTicks(PlotInterval const& range)
{
    std::vector<Tick> ticks;
    const TickSpacing spacing = ComputeTickSpacing(range.min, range.max, mostMajorTicks);
    if (!(spacing.step > 0))
        return ticks;
    constexpr int most = 200;
    for (int i = 0; i < most; ++i) {
        // Whole multiples of the step, so that 0 is 0.
        const double value = std::round(spacing.first / spacing.step + i) * spacing.step;
        if (value > range.max + spacing.step * 1e-6)
            break;
        const bool isMajor = (i - spacing.firstMajor) % std::max(spacing.minorTicks, 1) == 0;
        ticks.push_back({value, isMajor ? numberText(value) : ExprRef()});
    }
    return ticks;
}

// Values, or values with what stands there.
std::vector<Tick> readTicks(ExprObject const* list)
{
    std::vector<Tick> ticks;
    for (int i = 1; i <= list->length(); ++i) {
        ExprObject const* const tick = list->part(i);
        if (tick->isNumber())
            ticks.push_back({tick->realValue(), numberText(tick->realValue())});
        else if (tick->isList() && tick->length() >= 2 && tick->part(1)->isNumber())
            ticks.push_back({tick->partReal(1), tick->part(2)->isNumber() ? numberText(tick->partReal(2))
                                                                          : ExprRef(tick->part(2))});
    }
    return ticks;
}

// What the option says of one axis: the whole value, or its part of a list of three.
ExprObject const* settingFor(ExprObject const* option, int axis)
{
    return option->isListOf(3) ? option->part(axis + 1) : option;
}

ExprRef toList(GTVector const& place)
{
    return MakeListExpr({place.x, place.y, place.z});
}

// The pieces of one axis, as boxes in space.
class AxisMaker
{
public:
    AxisMaker(GTCamera const& camera, AxisEdge const& edge) : camera(camera), edge(edge) {}

    void addLine() { addLine(edge.at(camera, 0), edge.at(camera, 1)); }
    void addTick(Tick const& tick);
    void addLabel(ExprRef label) { addText(0.5, axisLabelDistance, std::move(label)); }

    std::vector<ExprRef> pieces;

private:
    void addLine(GTVector const& from, GTVector const& to)
    {
        PlotBox const& box = camera.plotBox();
        pieces.push_back(
            MakeFunctionExpr("Line3DBox", MakeListExpr(toList(box.toPlot(from)), toList(box.toPlot(to)))));
    }
    void addText(double part, double distance, ExprRef text);

    GTCamera const& camera;
    AxisEdge const& edge;
};

void AxisMaker::addTick(Tick const& tick)
{
    PlotBox const& box = camera.plotBox();
    const double size = box.most[edge.axis] - box.least[edge.axis];
    const double part = (tick.value - box.least[edge.axis]) / size;
    constexpr double tolerance = 1e-6;
    if (!(part >= -tolerance && part <= 1 + tolerance))
        return;
    const GTVector start = edge.at(camera, part);
    GTVector end = start;
    const double length = tick.label ? majorLength : minorLength;
    end[edge.tickAxis] += edge.isAtMost[std::size_t(edge.tickAxis)] ? -length : length;
    addLine(start, end);
    if (tick.label)
        addText(part, labelDistance, tick.label);
}

// Away from the box in the picture; the side of the text that is turned to the edge stands there.
void AxisMaker::addText(double part, double distance, ExprRef text)
{
    GTVector place = camera.fullMatrix().mapPoint(edge.at(camera, part));
    FloatRect const& image = camera.imageRange();
    const double width = image.right - image.left;
    place.x -= distance * width * edge.tickWay.x;
    place.y -= distance * width * edge.tickWay.y;
    GTMatrix fromPicture = camera.fullMatrix();
    if (!fromPicture.invert())
        return;
    const double larger = std::max(std::abs(edge.tickWay.x), std::abs(edge.tickWay.y));
    const double x = larger > 0 ? edge.tickWay.x / larger : 0, y = larger > 0 ? edge.tickWay.y / larger : 0;
    pieces.push_back(MakeFunctionExpr("Text3DBox", std::move(text),
                                      toList(camera.plotBox().toPlot(fromPicture.mapPoint(place))),
                                      MakeListExpr({x, y})));
}

}

void Axes3DBox::makeContent(GraphEditRootBox const& root, FormatInfo& info)
{
    auto const& graphic = static_cast<Graphics3DBox const&>(root);
    std::uint8_t const* const shown = graphic.option(GraphicOption::Axes).boolValues();
    ExprObject const* const places = graphic.option(Graphic3DOption::AxesEdge).display();
    ExprObject const* const ticks = graphic.option(GraphicOption::Ticks).display();
    ExprObject const* const labels = graphic.option(GraphicOption::AxesLabel).display();
    ExprObject const* const method = graphic.methodValue("AxesDuringInteraction");
    const std::string_view whileMoving = method && method->isString() ? method->text() : "Lock";
    const bool isHidden = graphic.isBeingMoved() && whileMoving == "Hide";
    std::vector<ExprRef> all;
    for (int axis = 0; axis < 3 && !isHidden; ++axis) {
        ExprObject const* const place = settingFor(places, axis);
        if (!shown[axis] || place == BuiltinSymbol(Symbol::None))
            continue;
        GTCamera const& camera = graphic.camera();
        std::optional<AxisEdge>& edge = edges[std::size_t(axis)];
        if (place->isVector(2))
            edge = FindAxisEdge(camera, axis, place->partReal(1), place->partReal(2));
        else if (edge && graphic.isBeingMoved() && whileMoving != "ContinuousUpdate")
            TurnTicks(camera, *edge);
        else
            edge = ChooseAxisEdge(camera, axis);
        AxisMaker maker(camera, *edge);
        maker.addLine();
        ExprObject const* const given = settingFor(ticks, axis);
        const std::vector<Tick> marks = given == BuiltinSymbol(Symbol::Automatic)
                                            ? automaticTicks(graphic.plotRange()[std::size_t(axis)])
                                        : given->isList() ? readTicks(given)
                                                          : std::vector<Tick>();
        for (Tick const& tick : marks)
            maker.addTick(tick);
        // A single label is that of the last axis.
        ExprObject const* const label = labels->isListOf(3) ? labels->part(axis + 1)
                                        : axis == 2         ? labels
                                                            : nullptr;
        if (label && label != BuiltinSymbol(Symbol::None))
            maker.addLabel(label);
        all.push_back(MakeListExpr(std::span<ExprRef const>(maker.pieces)));
    }
    setContent(all.empty() ? nullptr
                           : BoxFromBoxExpr(MakeListExpr(std::span<ExprRef const>(all)).get(),
                                            BoxContext::Graphics3D),
               info);
}

sCellStyle* Axes3DBox::childStyle(sCellStyle* style, int, FormatInfo* info) const
{
    auto const& graphic = static_cast<GraphEditRootBox const&>(*parent);
    style = graphic.styleWith(style, GraphicOption::DefaultAxesStyle, GraphicOption::AxesStyle, *info);
    return graphic.styleWith(style, GraphicOption::DefaultTicksStyle, GraphicOption::TicksStyle, *info);
}
