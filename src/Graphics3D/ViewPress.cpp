#include "Graphics3D/ViewPress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Time1900.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/Editing/GraphicsPoint.h"
#include "Graphics/GraphicsTools.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/Lighting.h"
#include "Graphics3D/ViewOptions.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicTargets.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/OptionRules.h"
#include "Platform/DesktopEvent.h"

#include <algorithm>
#include <numbers>

namespace {

enum class RotationScheme
{
    ArcBall,
    Globe,
    TrackBall
};

std::string_view textOf(ExprObject const* value)
{
    return value && value->isString() ? value->text() : "";
}

RotationScheme schemeOf(Graphics3DBox const& graphic)
{
    ExprObject const* const value = graphic.methodValue("RotationControl");
    const std::string_view name = textOf(value && value->isList() ? value->part(1) : value);
    return name == "Globe"                              ? RotationScheme::Globe
           : name == "TrackBall" || name == "Automatic" ? RotationScheme::TrackBall
                                                        : RotationScheme::ArcBall;
}

// What shows of the arcball: {"ArcBall", "ShowRotationArc" -> True, …}
bool showsMark(Graphics3DBox const& graphic, char const* name)
{
    ExprObject const* const control = graphic.methodValue("RotationControl");
    const int place = control && control->isList() ? PlaceOfRule(control, name) : 0;
    return place > 0 && control->part(place, 2) == BuiltinSymbol(Symbol::True);
}

// How large the box is seen while it turns.
enum class RotationMode
{
    ClippedRegion,   // as before; when the button is released it fits again
    SphericalRegion, // so that every view has room; released, it is seen as before
    Fixed            // so from then on
};

RotationMode modeOf(Graphics3DBox const& graphic)
{
    ExprObject const* const value = graphic.methodValue("RotationMode");
    const std::string_view name = textOf(value);
    return !value || name == "ClippedRegion" ? RotationMode::ClippedRegion
           : name == "SphericalRegion"       ? RotationMode::SphericalRegion
                                             : RotationMode::Fixed;
}

ExprRef toList(Vector3 const& vector)
{
    return MakeListExpr({vector.x, vector.y, vector.z});
}

// All steps start from the view at the click.
class ViewPress final : public GraphicsPress
{
public:
    ViewPress(Graphics3DBox const& graphic, ViewMotion motion);

    bool isAdjustment() const override { return true; }
    ExprRef question(Box& root, GraphicsDrag const& drag) override;
    void takeAnswer(ExprRef given) override { answer = std::move(given); }
    bool dragTo(Box& root, GraphicsDrag const& drag) override;
    void end(Box& root) override;

    // Beside the ball.
    bool turnsInPlane(Point point) const
    {
        const FloatPoint place = inSquare(point);
        return scheme == RotationScheme::ArcBall && std::hypot(place.x, place.y) >= 1;
    }

private:
    // In the square in the middle of the picture, from -1 to 1, y up.
    FloatPoint inSquare(Point point) const;
    // Of the picture's axes, in the box.
    Vector3 axis(int i) const
    {
        std::array<double, 4> const& row = start.viewMatrix()[i];
        return Normalized(Vector3{row[0], row[1], row[2]});
    }
    Vector3 toScaled(Vector3 const& inBox) const;
    void leaveMatrix();
    void rotate(FloatPoint const& from, FloatPoint const& to);
    void turnGlobe(double aside, double upward);
    void keepSize(Graphics3DBox& graphic, bool isLast);
    void pan(double aside, double upward);
    void move(Graphics3DBox& graphic, GraphicsDrag const& drag);
    void add(CommandOrOption option, ExprRef value) { rules.push_back({option, false, std::move(value)}); }
    void setView(Vector3 const& eye, Vector3 const& vertical);
    std::vector<std::pair<ExprRef, ExprRef>> takeVariables(Graphics3DBox const& graphic);

    BoxPlace const place;
    ViewMotion const motion;
    RotationScheme const scheme;
    Camera const start;
    Rect picture;
    FloatPoint sight; // where the view looks, in the square
    // Of the picture when it does not follow the box any more: its size, and an angle in degrees at which the
    // box looks as large as before.
    FloatPoint size;
    double angle;
    bool hasAutomaticAngle, isClipped, hasViewVector, hasMatrix;
    Vector3 center; // in the line of sight
    RotationMode mode;
    ExprRef const lighting, angleBefore, regionBefore;
    std::vector<OptionRule> rules;

    // For a kernel that moves the view in place of the program: where the mouse was, the newest first, and
    // the options at the beginning.
    struct Moment
    {
        double time;
        FloatPoint place;
    };
    std::vector<Moment> history;
    ExprRef clicked, optionsBefore, answer;
};

ViewPress::ViewPress(Graphics3DBox const& graphic, ViewMotion motion)
    : place(graphic), motion(motion), scheme(schemeOf(graphic)), start(graphic.camera()),
      mode(modeOf(graphic)), lighting(graphic.option(Graphic3DOption::Lighting).display()),
      angleBefore(graphic.option(Graphic3DOption::ViewAngle).written()),
      regionBefore(graphic.option(Graphic3DOption::SphericalRegion).written())
{
    CoordinateFrames frames;
    BoxComputeRootOffset(graphic.child(0), frames);
    picture = frames.rectToDrawing(graphic.imageRect());
    FloatPoint middle;
    frames.frame().kind(CoordinateKind::Plain).mapPoint({0.5, 0.5}, middle);
    sight = inSquare({PointsToFixCoord(middle.x), PointsToFixCoord(middle.y)});
    const double magnification = GetFontMagnificationRatio(graphic.resolvedStyle->font);
    const Rect whole = graphic.imageRect();
    size = {FixCoordToPoints(whole.width()) / magnification,
            FixCoordToPoints(whole.height()) / magnification};

    const double angleOption = graphic.option(Graphic3DOption::ViewAngle).doubleValue();
    hasAutomaticAngle = angleOption == OptionCode::Automatic || angleOption == OptionCode::All;
    isClipped = graphic.option(Graphic3DOption::RotationAction).keywordValue<RotationAction>() ==
                RotationAction::Clip;
    const double half = start.viewAngle() * std::numbers::pi / 360;
    const double before = graphic.placement().xScale, after = std::min(size.x, size.y);
    const double scale = hasAutomaticAngle && before > 0 ? after / before : 1;
    angle = std::atan(std::tan(half) * scale) * 360 / std::numbers::pi;
    const auto isGiven = [&graphic](Graphic3DOption option) {
        return graphic.option(option).display() != BuiltinSymbol(Symbol::Automatic);
    };
    hasViewVector = isGiven(Graphic3DOption::ViewVector);
    hasMatrix = isGiven(Graphic3DOption::ViewMatrix);
    center = start.viewCenter();
    if (hasMatrix)
        center = start.eye() + axis(2) * Dot(center - start.eye(), axis(2));
}

Vector3 ViewPress::toScaled(Vector3 const& inBox) const
{
    Vector3 scaled;
    for (int i = 0; i < 3; ++i) {
        const double ratio = start.plotBox().ratios[i];
        scaled[i] = ratio > 0 ? inBox[i] / ratio + 0.5 : 0.5;
    }
    return scaled;
}

// Nobody else could change what is seen through a matrix: the same view goes on without it.
void ViewPress::leaveMatrix()
{
    add(CommandOrOption::Graphics3DBoxOptionsViewMatrix, Symbol::Automatic);
    const FloatPoint imageCenter = start.imageCenter();
    add(CommandOrOption::Graphics3DBoxOptionsViewCenter,
        MakeListExpr(toList(toScaled(center)), MakeListExpr({1 - imageCenter.x, 1 - imageCenter.y})));
}

FloatPoint ViewPress::inSquare(Point point) const
{
    const double side = std::max(std::min(picture.width(), picture.height()), 1);
    return {(2.0 * point.x - picture.left - picture.right) / side,
            (double(picture.top) + picture.bottom - 2.0 * point.y) / side};
}

void ViewPress::setView(Vector3 const& eye, Vector3 const& vertical)
{
    PlotBox const& box = start.plotBox();
    if (hasViewVector)
        add(CommandOrOption::Graphics3DBoxOptionsViewVector,
            MakeListExpr(std::array{toList(box.toPlot(eye)), toList(box.toPlot(center))}));
    else
        add(CommandOrOption::Graphics3DBoxOptionsViewPoint, toList(eye));
    // It is given in parts of the ranges.
    Vector3 scaled;
    for (int axis = 0; axis < 3; ++axis)
        scaled[axis] = box.ratios[axis] > 0 ? vertical[axis] / box.ratios[axis] : 0;
    add(CommandOrOption::Graphics3DBoxOptionsViewVertical, toList(Normalized(scaled)));
}

// What lies under the mouse follows it, as if it were on a ball, or turns around the middle beside that.
void ViewPress::rotate(FloatPoint const& from, FloatPoint const& to)
{
    const auto onBall = [](FloatPoint const& point) {
        const double square = point.x * point.x + point.y * point.y;
        return square < 1 ? Vector3{point.x, point.y, std::sqrt(1 - square)}
                          : Normalized(Vector3{point.x, point.y, 0});
    };
    Vector3 inPicture;
    double turn;
    if (scheme == RotationScheme::TrackBall) {
        inPicture = {from.y - to.y, to.x - from.x, 0};
        turn = Length(inPicture);
    } else {
        inPicture = Cross(onBall(from), onBall(to));
        turn = std::atan2(Length(inPicture), Dot(onBall(from), onBall(to)));
    }
    // From the picture, whose z axis comes towards the eye, to the box; the eye goes the other way.
    Matrix4 turned;
    turned.setRotation(-turn, axis(0) * inPicture.x + axis(1) * inPicture.y - axis(2) * inPicture.z);
    setView(center + turned.mapVector(start.eye() - center), turned.mapVector(axis(1)));
}

// Around the vertical axis, and over the poles.
void ViewPress::turnGlobe(double aside, double upward)
{
    constexpr double leastTilt = 1e-6;
    const Vector3 way = start.eye() - center;
    const double distance = Length(way);
    double longitude = std::atan2(way.y, way.x), tilt = std::acos(std::clamp(way.z / distance, -1.0, 1.0));
    double up = start.viewVertical().z >= 0 ? 1 : -1;
    longitude -= 2 * aside * up;
    tilt = std::remainder(tilt + 2 * upward * up, 2 * std::numbers::pi);
    if (tilt < 0) {
        up = -up;
        longitude += std::numbers::pi;
        tilt = -tilt;
    }
    tilt = std::clamp(tilt, leastTilt, std::numbers::pi - leastTilt);
    const Vector3 direction = {std::cos(longitude) * std::sin(tilt), std::sin(longitude) * std::sin(tilt),
                               std::cos(tilt)};
    setView(center + direction * distance, {0, 0, up});
}

// So that the box is seen as large as before.
void ViewPress::keepSize(Graphics3DBox& graphic, bool isLast)
{
    using enum CommandOrOption;
    const auto setAngle = [this] {
        add(Graphics3DBoxOptionsViewAngle, MakeRealExpr(angle * std::numbers::pi / 180));
    };
    if (hasMatrix || (isClipped && hasAutomaticAngle))
        return setAngle();
    if (mode == RotationMode::ClippedRegion)
        return graphic.holdPicture(!isLast);
    if (isClipped)
        return;
    if (mode == RotationMode::SphericalRegion && isLast) {
        add(Graphics3DBoxOptionsSphericalRegion, regionBefore);
        add(Graphics3DBoxOptionsViewAngle, angleBefore);
        return;
    }
    if (hasAutomaticAngle)
        setAngle();
    add(Graphics3DBoxOptionsSphericalRegion, Symbol::True);
}

void ViewPress::pan(double aside, double upward)
{
    if (hasAutomaticAngle)
        add(CommandOrOption::Graphics3DBoxOptionsViewAngle, MakeRealExpr(angle * std::numbers::pi / 180));
    add(CommandOrOption::Graphics3DBoxOptionsViewCenter,
        MakeListExpr(toList(toScaled(start.viewCenter())),
                     MakeListExpr({0.5 + (sight.x + aside) / 2, 0.5 + (sight.y + upward) / 2})));
}

void ViewPress::move(Graphics3DBox& graphic, GraphicsDrag const& drag)
{
    const FloatPoint from = inSquare(drag.start), to = inSquare(drag.now);
    const double aside = to.x - from.x, upward = to.y - from.y;
    if (hasMatrix && (motion == ViewMotion::Rotate || motion == ViewMotion::Zoom))
        leaveMatrix();
    switch (motion) {
    case ViewMotion::Rotate:
        if (scheme == RotationScheme::Globe)
            turnGlobe(aside, upward);
        else
            rotate(from, to);
        keepSize(graphic, drag.isLast);
        if (scheme == RotationScheme::ArcBall && !drag.isLast)
            graphic.setBallMarks({showsMark(graphic, "ShowViewVectorSpinRadius"),
                                  showsMark(graphic, "ShowRotationArc"), from, to});
        break;
    case ViewMotion::Zoom:
        if (hasMatrix)
            setView(start.eye(), axis(1));
        add(CommandOrOption::Graphics3DBoxOptionsViewAngle,
            MakeRealExpr(std::clamp(angle - 25 * upward, 0.001, 179.999) * std::numbers::pi / 180));
        break;
    case ViewMotion::Pan:
        pan(aside, upward);
        break;
    case ViewMotion::TurnLights:
        // They follow the mouse where they shine from the viewer.
        add(CommandOrOption::Graphics3DBoxOptionsLighting,
            TurnLights(lighting.get(), start, {-upward, aside, 0}, std::hypot(aside, upward) / 2));
        break;
    }
}

// {function, {time, place} of the click, the last moments, options at the beginning, options now, what the
// keys ask for, "Start", "Drag" or "End"}
ExprRef ViewPress::question(Box& root, GraphicsDrag const& drag)
{
    auto* const graphic = static_cast<Graphics3DBox*>(place.findIn(root));
    ExprObject const* const functions =
        graphic ? GetCellStyleExpr(graphic->resolvedStyle, StyleOption::Graphics3DNavigationFunctions)
                : BuiltinSymbol(Symbol::Automatic);
    if (functions == BuiltinSymbol(Symbol::Automatic) || motion == ViewMotion::TurnLights)
        return nullptr;
    constexpr std::size_t mostMoments = 10;
    const auto momentAt = [&](Point point) {
        return Moment{GetSteadyTime1900(), PlaceInGraphic(*graphic, point).plain};
    };
    const auto toExpr = [](Moment const& moment) {
        return MakeListExpr(MakeRealExpr(moment.time), MakeListExpr({moment.place.x, moment.place.y}));
    };
    const bool isFirst = !optionsBefore;
    ExprRef options = OptionsInNumbers(*graphic);
    if (isFirst) {
        optionsBefore = options;
        history = {momentAt(drag.start)};
        clicked = toExpr(history.front());
    }
    history.insert(history.begin(), momentAt(drag.now));
    history.resize(std::min(history.size(), mostMoments));
    std::vector<ExprRef> moments;
    std::ranges::transform(history, std::back_inserter(moments), toExpr);
    const char* const wish = motion == ViewMotion::Zoom  ? "Zoom"
                             : motion == ViewMotion::Pan ? "Pan"
                             : turnsInPlane(drag.start)  ? "Unknown"
                                                         : "Rotate";
    const ExprRef arguments[] = {functions,
                                 clicked,
                                 MakeListExpr(std::span<ExprRef const>(moments)),
                                 optionsBefore,
                                 std::move(options),
                                 MakeStringExpr(wish),
                                 MakeStringExpr(drag.isLast ? "End"
                                                : isFirst   ? "Start"
                                                            : "Drag")};
    return MakeFunctionExpr(MakeSymbolExpr("FrontEnd`Execute3DNavigationFunction"),
                            std::span<ExprRef const>(arguments));
}

// Options that are a Dynamic stay so, and their variables change.
std::vector<std::pair<ExprRef, ExprRef>> ViewPress::takeVariables(Graphics3DBox const& graphic)
{
    std::vector<std::pair<ExprRef, ExprRef>> variables;
    std::erase_if(rules, [&](OptionRule const& rule) {
        const int place = rule.command - graphic.type().firstOption;
        ExprObject const* const written = graphic.optionValues()->indexedOption(place)->written();
        if (!written->isCallOf(Symbol::Dynamic))
            return false;
        variables.emplace_back(written, rule.value);
        return true;
    });
    return variables;
}

bool ViewPress::dragTo(Box& root, GraphicsDrag const& drag)
{
    auto* const graphic = static_cast<Graphics3DBox*>(place.findIn(root));
    if (!graphic)
        return false;
    // A kernel that answers moves it, and nobody else does.
    const ExprRef given = std::exchange(answer, nullptr);
    rules = OptionsFromRules(*graphic, given.get());
    if (!given)
        move(*graphic, drag);
    if (motion != ViewMotion::TurnLights)
        add(CommandOrOption::Graphics3DBoxOptionsImageSize, MakeListExpr({size.x, size.y}));
    graphic->setMoving(!drag.isLast);
    const std::vector<std::pair<ExprRef, ExprRef>> variables = takeVariables(*graphic);
    ChangeGraphicOptions(*graphic, rules);
    EvaluationContext context(*graphic);
    for (auto const& [dynamic, value] : variables)
        SetThroughDynamic(context, dynamic.get(), value.get(), true, ChangePhase::AllAtOnce);
    return true;
}

void ViewPress::end(Box& root)
{
    auto* const graphic = static_cast<Graphics3DBox*>(place.findIn(root));
    if (!graphic)
        return;
    graphic->setMoving(false);
    graphic->setBallMarks({});
    // Its axes may stand elsewhere now.
    graphic->invalidateFormat();
}

}

std::unique_ptr<GraphicsPress> PressView(Graphics3DBox const& graphic, ViewMotion motion)
{
    return std::make_unique<ViewPress>(graphic, motion);
}

void TurnView(Graphics3DBox& graphic, Point tenths)
{
    Box* root = &graphic;
    while (root->parent)
        root = root->parent;
    CoordinateFrames frames;
    BoxComputeRootOffset(graphic.child(0), frames);
    const Rect picture = frames.rectToDrawing(graphic.imageRect());
    const Point middle = {(picture.left + picture.right) / 2, (picture.top + picture.bottom) / 2};
    const FixCoord tenth = std::min(picture.width(), picture.height()) / 10;
    const std::unique_ptr<GraphicsPress> press = PressView(graphic, ViewMotion::Rotate);
    press->dragTo(*root, {middle, {middle.x + tenths.x * tenth, middle.y + tenths.y * tenth}, false, true});
    press->end(*root);
}

std::optional<ViewMotion> MotionOfView(unsigned modifiers)
{
    const GraphicsTool tool = CurrentGraphicsTool(Tools3D);
    if (tool == GraphicsTool::EditLightSources)
        return ViewMotion::TurnLights;
    const bool isZooming = modifiers & (CtrlKey | AltKey), isPanning = modifiers & ShiftKey;
    if (!isZooming || !isPanning)
        return isZooming ? ViewMotion::Zoom : isPanning ? ViewMotion::Pan : ViewMotion::Rotate;
    return tool == GraphicsTool::RotateView ? std::optional(ViewMotion::Rotate)
           : tool == GraphicsTool::ZoomView ? std::optional(ViewMotion::Zoom)
           : tool == GraphicsTool::PanView  ? std::optional(ViewMotion::Pan)
                                            : std::nullopt;
}

MouseCursor CursorOverView(Graphics3DBox const& graphic, Point point, ViewMotion motion)
{
    if (motion == ViewMotion::TurnLights)
        return MouseCursor::Rotate;
    if (motion != ViewMotion::Rotate)
        return motion == ViewMotion::Zoom ? MouseCursor::Zoom : MouseCursor::Pan;
    return ViewPress(graphic, motion).turnsInPlane(point) ? MouseCursor::Spin : MouseCursor::Rotate;
}
