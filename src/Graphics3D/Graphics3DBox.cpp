#include "Graphics3D/Graphics3DBox.h"

#include "Boxes/BoxWalks.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/FormatFrame.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Graphics.h"
#include "Drawing/Space/PaintScene.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/PrintedPictures.h"
#include "Graphics/ShapeTools.h"
#include "Graphics3D/Decorations/Axes3DBox.h"
#include "Graphics3D/Decorations/FaceGridsBox.h"
#include "Graphics3D/Lighting.h"
#include "Graphics3D/Primitives/Primitive3DBox.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"
#include "Options/Styles/OptionRules.h"
#include "Options/Values/OptionConversion.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numbers>
#include <numeric>

namespace {

Vector3 toVector(double const* values)
{
    return {values[0], values[1], values[2]};
}

Vector3 fromScaled(Vector3 const& scaled, PlotBox const& box)
{
    Vector3 place;
    for (int axis = 0; axis < 3; ++axis)
        place[axis] = (scaled[axis] - 0.5) * box.ratios[axis];
    return place;
}

// Scaled ones count from 0 to 1 across the box, plain ones are coordinates of the plot.
std::optional<Vector3> readPlace(ExprObject const* value, PlotBox const& box)
{
    OptionData data;
    ExprRef given(value);
    if (!ReadOptionData(CommandOrOption::FEGraphCoord3D, OptionValueType::Coordinate3D, given, data))
        return std::nullopt;
    GraphicCoordinate read;
    std::memcpy(&read, data.data(), sizeof read);
    if (read.has(CoordinatePart::Offset) || read.has(CoordinatePart::ImageScaled))
        return std::nullopt;
    if (!read.has(CoordinatePart::Scaled))
        return box.toBoxUnits(toVector(read.plain));
    return fromScaled(toVector(read.scaled), box);
}

Vector3 toScaled(Vector3 const& place, PlotBox const& box)
{
    Vector3 scaled;
    for (int axis = 0; axis < 3; ++axis)
        scaled[axis] = box.ratios[axis] > 0 ? place[axis] / box.ratios[axis] + 0.5 : 0.5;
    return scaled;
}

// A point at which to look, or one from which to look and the other.
void readViewVector(ExprObject const* value, PlotBox const& box, ViewRequest& request)
{
    if (value == BuiltinSymbol(Symbol::Automatic))
        return;
    std::optional<Vector3> from = readPlace(value, box), at;
    if (!from && value->isList() && value->length() >= 2) {
        from = readPlace(value->part(1), box);
        at = readPlace(value->part(2), box);
    }
    if (!from)
        return ReportAboutExpression(TextResource::GEBadViewVector, value);
    request.viewPoint = *from;
    request.isAtInfinity = false;
    if (at)
        request.center = toScaled(*at, box);
}

// {x, y, z}, or that and the place in the picture where it stands.
void readViewCenter(ExprObject const* value, ViewRequest& request)
{
    const auto inner = [](ExprObject const* place, char const* head) {
        return place && place->isCallOf(head, 1) ? place->part(1) : place;
    };
    if (!value->isList())
        return;
    ExprObject const* const center = value->isVector(3) ? value : inner(value->part(1), "Scaled");
    if (center && center->isVector(3))
        request.center = {center->partReal(1), center->partReal(2), center->partReal(3)};
    ExprObject const* const image = value->isVector(3) ? nullptr : inner(value->part(2), "ImageScaled");
    if (image && image->isVector(2))
        request.imageCenter = {1 - image->partReal(1), 1 - image->partReal(2)};
}

void readViewMatrix(ExprObject const* value, ViewRequest& request)
{
    if (value == BuiltinSymbol(Symbol::Automatic))
        return;
    if (!value->isList() || value->length() < 2)
        return ReportAboutExpression(TextResource::GEBadViewMatrix, value);
    const auto read = [value](int number, std::optional<Matrix4>& matrix) {
        if (Matrix4FromExpr(value->part(number), matrix.emplace()))
            return;
        matrix.reset();
        char text[256];
        ReportErrorOfObject(TextResource::GEBadViewMatrixElement,
                            String(ExprToShortString(value->part(number), text, sizeof text)).toUTF8(),
                            number);
    };
    read(1, request.viewMatrix);
    read(2, request.projectionMatrix);
}

}

Graphics3DBox const* Graphics3DBox::around(Box const& box)
{
    Box const* found = box.parent;
    while (found && !found->isGraphicsRoot())
        found = found->parent;
    return found && found->is(BoxTypeNumber::Graphics3DBox) ? static_cast<Graphics3DBox const*>(found)
                                                            : nullptr;
}

ExprObject const* Graphics3DBox::methodValue(char const* name) const
{
    ExprObject const* const method = option(GraphicOption::Method).display();
    const int place = PlaceOfRule(method, name);
    return place > 0 ? method->part(place, 2) : nullptr;
}

std::span<BoxTypeNumber const> Graphics3DBox::decorationTypes() const
{
    using enum BoxTypeNumber;
    static constexpr BoxTypeNumber types[] = {Axes3DBox, FaceGridsBox, PlotLabelBox, PrologBox, EpilogBox};
    return types;
}

// Axes and grids draw here only what the content hides.
std::vector<int> Graphics3DBox::drawingOrder() const
{
    using enum BoxTypeNumber;
    static constexpr BoxTypeNumber layers[] = {PlotLabelBox, PrologBox, Axes3DBox,
                                               FaceGridsBox, List3DBox, EpilogBox};
    std::vector<int> order(children().size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [this](int i) {
        return std::ranges::find(layers, i == 0 ? List3DBox : child(i)->typeNumber()) - layers;
    });
    return order;
}

void Graphics3DBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    CellStyle const* const before = resolvedStyle;
    const bool isContentNew = child(0)->has(BoxMark::NeedsFormat);
    GraphicRoot::format(slot, style, offset, info);
    if (isContentNew || resolvedStyle != before)
        scene.reset();
}

PlotRange Graphics3DBox::findRange() const
{
    PlotRangeRequest request;
    request.dimension = 3;
    double const* const asked = option(GraphicOption::PlotRange).doubleValues();
    for (std::size_t axis = 0; axis < 3; ++axis) {
        request.axes[axis].low = PlotRangeEndFrom(asked[2 * axis]);
        request.axes[axis].high = PlotRangeEndFrom(asked[2 * axis + 1]);
    }
    ReadPlotRangePadding(option(GraphicOption::PlotRangePadding).display(), request);
    PlotRangeProbe probe(request);
    VisitElements(std::as_const(*child(0)),
                  [&probe](GraphicElement const& box) { box.findPlotRange(probe); });
    return probe.range();
}

// Its edges are as long as the ranges of the axes, unless BoxRatios says something else.
PlotBox Graphics3DBox::findBox() const
{
    PlotBox box;
    double largest = 0;
    double const* const ratios = option(Graphic3DOption::BoxRatios).doubleValues();
    for (int axis = 0; axis < 3; ++axis) {
        PlotInterval const& interval = plotRange()[std::size_t(axis)];
        box.least[axis] = interval.min;
        box.most[axis] = interval.max;
        const double given = ratios[axis];
        const bool isGiven = given != OptionCode::Automatic && given > 0 && std::isfinite(given);
        box.ratios[axis] = isGiven ? given : interval.length();
        largest = std::max(largest, box.ratios[axis]);
    }
    for (int axis = 0; axis < 3; ++axis)
        box.ratios[axis] /= largest;
    return box;
}

ViewRequest Graphics3DBox::viewRequest(PlotBox const& box) const
{
    ViewRequest request;
    request.viewPoint = toVector(option(Graphic3DOption::ViewPoint).doubleValues());
    for (int axis = 0; axis < 3; ++axis) {
        const double value = request.viewPoint[axis];
        if (value != OptionCode::Infinity && value != OptionCode::MinusInfinity)
            continue;
        request.viewPoint = {};
        request.viewPoint[axis] = value == OptionCode::Infinity ? 2 : -2;
        request.isAtInfinity = true;
        break;
    }
    OptionValue const& upward = option(Graphic3DOption::ViewVertical);
    if (const Vector3 vertical = toVector(upward.doubleValues()); vertical.x != OptionCode::Automatic)
        request.vertical = vertical;
    if (Length(request.vertical) < 1e-300)
        ReportAboutExpression(TextResource::GEBadViewVertical, upward.display());

    request.isSphericalRegion = option(Graphic3DOption::SphericalRegion).boolValue();
    constexpr double widest = 179.999;
    const double angle = option(Graphic3DOption::ViewAngle).doubleValue();
    if (angle == OptionCode::All)
        request.mostAutomaticAngle = widest;
    else if (angle != OptionCode::Automatic)
        request.angle = angle * 180 / std::numbers::pi;
    if (request.angle && (*request.angle <= 0 || *request.angle >= 180))
        ReportAboutExpression(TextResource::GEBadViewAngle, option(Graphic3DOption::ViewAngle).display());
    readViewCenter(option(Graphic3DOption::ViewCenter).display(), request);
    readViewVector(option(Graphic3DOption::ViewVector).display(), box, request);
    readViewMatrix(option(Graphic3DOption::ViewMatrix).display(), request);

    const FloatPoint range = option(Graphic3DOption::ViewRange).doublePairValue();
    if (range.x != OptionCode::All && range.x != OptionCode::Automatic) {
        const double unit = UnitsOfSight(box, request.viewPoint);
        request.range = {range.x * unit, range.y * unit};
    }
    if (Distance(fromScaled(request.center, box), request.viewPoint) < 1e-10)
        ReportAboutExpression(TextResource::GEViewPointAtCenter,
                              option(Graphic3DOption::ViewPoint).display());
    return request;
}

void Graphics3DBox::holdPicture(bool isOn)
{
    held = isOn ? std::optional(HeldView{view.viewAngle(), view.imageRange()}) : std::nullopt;
    holdRange(isOn);
}

ExprRef Graphics3DBox::watchControllers(Place const& place)
{
    EvaluationContext context(place.at(*this));
    context.valueNumber = SteeredByControllers;
    return EvaluateForOption(
        context,
        MakeFunctionExpr("FrontEnd`CurrentValue`ControllerData", Symbol::None, MakeSymbolExpr("All")).get(),
        {.kernelAllowed = false});
}

// Only a kernel knows what controllers mean.
bool Graphics3DBox::isSteered(Place const& place) const
{
    ExprObject const* const linking = option(Graphic3DOption::ControllerLinking).display();
    const bool isLinked = linking == BuiltinSymbol(Symbol::Automatic) ||
                          linking == BuiltinSymbol(Symbol::True) || linking == BuiltinSymbol(Symbol::All) ||
                          linking == BuiltinSymbol(Symbol::Full);
    const EvaluationContext context(place.at(*this));
    return isLinked && GetEvaluationServices().kernelNumberAt(context) > 0;
}

void Graphics3DBox::rangeFound(FormatPass& info)
{
    if (isSteered(info.place))
        watchControllers(info.place);
    const PlotBox box = findBox();
    PlotBox const& before = view.plotBox();
    if (box.least != before.least || box.most != before.most || box.ratios != before.ratios)
        scene.reset();
    ViewRequest request = viewRequest(box);
    if (held) {
        request.angle = held->angle;
        request.imageRange = held->imageRange;
        held.reset();
    }
    const Matrix4 seenBefore = view.fullMatrix();
    view.setUp(box, request);
    hasMoved = view.fullMatrix() != seenBefore;
    lights = ReadLighting(option(Graphic3DOption::Lighting).display(), box, true);
    boxStyle = styleWith(resolvedStyle, GraphicOption(Graphic3DOption::DefaultBoxStyle),
                         GraphicOption(Graphic3DOption::BoxStyle), info);
}

PlotRange Graphics3DBox::shownRange() const
{
    FloatRect const& image = view.imageRange();
    return {PlotInterval{image.left, image.right}, PlotInterval{image.bottom, image.top}, PlotInterval{}};
}

void Graphics3DBox::markStylesInUse() const
{
    GraphicRoot::markStylesInUse();
    if (boxStyle)
        MarkCellStyleInUse(boxStyle);
}

namespace {

// In the order in which they were added to the scene; texts are not in that.
template <class Function>
void forEachElement(Box const& box, Function const& function)
{
    VisitElements(box, [&function](GraphicElement const& each) {
        if (each.isElement())
            function(each);
        else
            for (BoxSlot const& inner : each.children())
                forEachElement(*inner, function);
    });
}

}

// Texts lie in front.
Box const* Graphics3DBox::boxAtPoint(Point point) const
{
    if (!resolvedStyle)
        return this;
    CoordinateFrames frames;
    pushTransform(frames, {});
    const FloatPoint inPicture = {FixCoordToPoints(point.x), FixCoordToPoints(point.y)};
    int left = HitScene(currentScene(), viewInto(frames, {}), inPicture).source.box;
    Box const *surface = nullptr, *text = nullptr;
    forEachElement(*child(0), [&](GraphicElement const& element) {
        if (element.is(BoxTypeNumber::Text3DBox))
            text = element.containsPoint(point) ? &element : text;
        else if (left-- == 0)
            surface = &element;
    });
    return text ? text : surface ? surface : this;
}

bool Graphics3DBox::isSeenAsBefore() const
{
    return isMoving || !hasMoved;
}

// Drawing.

Scene const& Graphics3DBox::currentScene() const
{
    ExprObject const* const clipPlanes = option(Graphic3DOption::ClipPlanes).display();
    ExprObject const* const method = option(GraphicOption::Method).display();
    if (scene && sceneClipPlanes.get() == clipPlanes && sceneMethod.get() == method)
        return *scene;
    sceneClipPlanes = ExprRef(clipPlanes);
    sceneMethod = ExprRef(method);
    ClipPlaneList planes;
    planes.set(clipPlanes);
    SceneBuilder builder(view.plotBox(), planes.getPlanes());
    const auto pointsFor = [this](char const* name, int first, int second) {
        ExprObject const* const given = methodValue(name);
        if (given && given->isMachineInteger())
            return std::pair(given->integerValue(), given->integerValue());
        return given && given->isVector(2) ? std::pair(given->partInteger(1), given->partInteger(2))
                                           : std::pair(first, second);
    };
    const auto [sphereAround, sphereAlong] = pointsFor("SpherePoints", 40, 30);
    const auto [cylinderAround, cylinderAlong] = pointsFor("CylinderPoints", 40, 3);
    builder.setSpherePoints(sphereAround, sphereAlong);
    builder.setCylinderPoints(cylinderAround, cylinderAlong);
    VisitElements(std::as_const(*child(0)), [&builder](GraphicElement const& box) { box.addTo(builder); });
    scene = builder.finish();
    return *scene;
}

// The place is counted from the corner of the area.
SceneView Graphics3DBox::viewInto(CoordinateFrames const& frames, Rect const& area) const
{
    Transform2D toArea = frames.frame().kind(CoordinateKind::Plain);
    toArea.concat({1, 0, 0, 1, -FixCoordToPoints(area.left), -FixCoordToPoints(area.top)});
    SceneView into = view.makeView(toArea);
    into.lighting = lights;
    const auto lengthOf = [&frames](CoordinateKind kind) {
        FloatPoint way;
        frames.frame().kind(kind).mapVector({1, 0}, way);
        return std::hypot(way.x, way.y);
    };
    into.magnification = lengthOf(CoordinateKind::Offset);
    into.plotWidth = lengthOf(CoordinateKind::Scaled);
    return into;
}

void Graphics3DBox::drawEdges(DrawingWalk& data, bool areInFront) const
{
    if (!option(Graphic3DOption::Boxed).boolValue())
        return;
    ShapePainter painter(data.graphics, *data.frames, boxStyle);
    // Where the picture ends with the box, half a line would be cut off.
    constexpr double halfLine = 0.5;
    const Rect whole = data.frames->rectToDrawing(imageRect());
    const auto within = [this](double place, FixCoord least, FixCoord most) {
        const double first = FixCoordToPoints(least) + halfLine, last = FixCoordToPoints(most) - halfLine;
        return view.followsBox() && first < last ? std::clamp(place, first, last) : place;
    };
    for (int corner = 0; corner < 8; ++corner)
        for (int axis = 0; axis < 3; ++axis) {
            const int other = corner | 1 << axis;
            if (other == corner || view.isEdgeInFront(corner, axis) != areInFront)
                continue;
            FloatPoint ends[2];
            for (const int end : {0, 1}) {
                const Vector3 place = view.fullMatrix().mapPoint(view.corner(end == 0 ? corner : other));
                data.frames->frame()
                    .kind(CoordinateKind::Plain)
                    .mapXY(place.x, place.y, ends[end].x, ends[end].y);
                ends[end] = {within(ends[end].x, whole.left, whole.right),
                             within(ends[end].y, whole.top, whole.bottom)};
            }
            const bool isSeenFromEnd = std::hypot(ends[1].x - ends[0].x, ends[1].y - ends[0].y) < halfLine;
            if (!isSeenFromEnd)
                painter.line(ends, false, ShapePart::Line, {});
        }
}

// Where the mouse was pressed and where it is, seen from the middle.
void Graphics3DBox::drawBallMarks(DrawingWalk& data) const
{
    const Rect area = data.frames->rectToDrawing(imageRect());
    const FixCoord half = std::min(area.width(), area.height()) / 2;
    const Point middle = {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    const Rect ball = {middle.x - half, middle.y - half, middle.x + half, middle.y + half};
    Graphics& graphics = data.graphics;
    graphics.gsave();
    graphics.setColor(GetCellStyleColor(boxStyle, StyleOption::GraphicsColor));
    graphics.setLineWidth(FixCoordsPerPoint);
    if (ballMarks.hasCircle)
        graphics.frameOval(ball);
    if (ballMarks.hasArc) {
        constexpr double translucent = 0.4;
        graphics.setOpacity(translucent);
        auto const& [hasCircle, hasArc, from, to] = ballMarks;
        const auto angle = [](FloatPoint const& point) {
            return std::atan2(point.y, point.x) * 180 / std::numbers::pi;
        };
        const auto onScreen = [&](FloatPoint const& point) {
            return Point{middle.x + RoundedLength(point.x * half), middle.y - RoundedLength(point.y * half)};
        };
        if (std::hypot(to.x, to.y) < 1)
            graphics.fillPolygon(std::array{middle, onScreen(from), onScreen(to)}, nullptr);
        else
            graphics.paintOval(ball, angle(from), angle(to));
    }
    graphics.grestore();
}

// What is seen too large for its picture leaves the title free.
void Graphics3DBox::clipBelowTitle(DrawingWalk& data) const
{
    if (view.followsBox() || decorationBox(BoxTypeNumber::PlotLabelBox)->isEmpty())
        return;
    Rect shown = imageRect();
    shown.top = std::max(shown.top, data.frames->plainToLocal(0, view.imageRange().top).y);
    data.frames->clipToRect(shown);
}

void Graphics3DBox::drawBehind(DrawingWalk& data)
{
    data.graphics.gsave();
    clipBelowTitle(data);
    drawEdges(data, false);
    data.graphics.grestore();
}

void Graphics3DBox::drawContent(int position, DrawingWalk& data)
{
    data.graphics.gsave();
    clipBelowTitle(data);
    drawScene(data);
    drawEdges(data, true);
    data.graphics.grestore();
    if (ballMarks.hasCircle || ballMarks.hasArc)
        drawBallMarks(data);
    // Texts.
    GraphicRoot::drawContent(position, data);
    static_cast<Axes3DBox*>(decorationBox(BoxTypeNumber::Axes3DBox))->drawInFront(data);
    static_cast<FaceGridsBox*>(decorationBox(BoxTypeNumber::FaceGridsBox))->drawInFront(data);
}

void Graphics3DBox::drawScene(DrawingWalk& data)
{
    Graphics& graphics = data.graphics;
    const Rect area = data.frames->rectToDrawing(imageRect());
    Scene const& current = currentScene();
    constexpr std::size_t usualForRoundBody = 400;
    const std::size_t triangles =
        current.triangles.size() + usualForRoundBody * (current.balls.size() + current.tubes.size());
    const GraphicFeatures features = {current.isTranslucent, triangles > 0, triangles};
    // Documents keep lines and surfaces, unless those are too many. Nothing hides the seams between
    // translucent ones.
    constexpr std::size_t mostTranslucent = 100;
    const bool showsSeams =
        current.isTranslucent && triangles > mostTranslucent &&
        GetCellStyleKeyword<RenderingMethod>(
            resolvedStyle, StyleOption::PrintingOptionsOpacityRenderingMethod) == RenderingMethod::Automatic;
    const bool isPicture =
        graphics.hasPixels() || showsSeams || BecomesPictureIn(graphics, resolvedStyle, features);
    // More bytes than a picture takes.
    constexpr std::size_t mostPieces = 5000;
    if (!isPicture &&
        DrawSorted(current, viewInto(*data.frames, {}), graphics, DrawingOrder::Exact, mostPieces))
        return;
    const SceneView into = viewInto(*data.frames, area);
    const Rect whole = {0, 0, area.width(), area.height()};
    const double density = graphics.hasPixels()
                               ? graphics.getPixelDensity() * graphics.getState()->transform.lengthScale()
                               : DensityOfPrintedPictures(resolvedStyle);
    const bool isCurrent = picture.bitmap && picture.scene == scene && picture.area == whole &&
                           picture.density == density && picture.isCoarse == isMoving && picture.view == into;
    if (!isCurrent) {
        using Engine = Graphics3DRenderingEngine;
        const bool isSoftware =
            GetCellStyleKeyword<Engine>(
                resolvedStyle, StyleOption::RenderingOptionsGraphics3DRenderingEngine) == Engine::Software;
        const SceneDriver driver = isSoftware ? SceneDriver::Software : SceneDriver::Automatic;
        picture = {scene,   into,     whole,
                   density, isMoving, PaintScene(current, into, {whole, density, driver, isMoving})};
    }
    if (picture.bitmap)
        graphics.drawBitmap(picture.bitmap.get(), area);
    else
        DrawSorted(current, viewInto(*data.frames, {}), graphics);
}
