#include "Graphics3D/ViewPress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/DrawingWorld.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <numbers>

namespace {

enum class RotationScheme
{
    ArcBall,
    Globe,
    TrackBall
};

RotationScheme schemeOf(Graphics3DBox const& graphic)
{
    ExprObject const* value = graphic.methodValue("RotationControl");
    if (value && value->isList() && value->length() > 0)
        value = value->part(1);
    const std::string_view name = value && value->isString() ? value->text() : "";
    return name == "Globe"                              ? RotationScheme::Globe
           : name == "TrackBall" || name == "Automatic" ? RotationScheme::TrackBall
                                                        : RotationScheme::ArcBall;
}

ExprRef toList(GTVector const& vector)
{
    return MakeListExpr({vector.x, vector.y, vector.z});
}

// All steps start from the view at the click.
class ViewPress final : public GraphicsPress
{
public:
    ViewPress(Graphics3DBox const& graphic, ViewMotion motion);

    bool isAdjustment() const override { return true; }
    bool dragTo(Box& root, GraphicsDrag const& drag) override;
    void end(Box& root) override;

    // Beside the ball.
    bool turnsInPlane(NPoint point) const
    {
        const FloatPoint place = inSquare(point);
        return scheme == RotationScheme::ArcBall && std::hypot(place.x, place.y) >= 1;
    }

private:
    // In the square in the middle of the picture, from -1 to 1, y up.
    FloatPoint inSquare(NPoint point) const;
    void rotate(FloatPoint const& from, FloatPoint const& to);
    void turnGlobe(double aside, double upward);
    void add(NMenuCommand option, ExprRef value) { rules.push_back({option, false, std::move(value)}); }
    void setView(GTVector const& eye, GTVector const& vertical);

    BoxPlace const place;
    ViewMotion const motion;
    RotationScheme const scheme;
    GTCamera const start;
    NRect picture;
    // Of the picture when it does not follow the box any more: its size, and an angle in degrees at which the
    // box looks as large as before.
    FloatPoint size;
    double angle;
    bool hasAutomaticAngle, keepsSize, hasViewVector;
    std::vector<NoteCommandData> rules;
};

ViewPress::ViewPress(Graphics3DBox const& graphic, ViewMotion motion)
    : place(graphic), motion(motion), scheme(schemeOf(graphic)), start(graphic.camera())
{
    DrawingWorld world;
    BoxComputeRootOffset(graphic.child(0), world);
    picture = world.RectToScreen(graphic.imageRect());
    const double magnification = GetNoteFontMagnificationRatio(graphic.cstyle->font);
    const NRect whole = graphic.imageRect();
    size = {FixCoordToPoints(whole.width()) / magnification,
            FixCoordToPoints(whole.height()) / magnification};

    const double angleOption = graphic.option(Graphic3DOption::ViewAngle).doubleValue();
    hasAutomaticAngle = angleOption == OptionCode::Automatic || angleOption == OptionCode::All;
    keepsSize = graphic.option(Graphic3DOption::RotationAction).intValue() != 0;
    const double half = start.viewAngle() * std::numbers::pi / 360;
    const double before = graphic.placement().xScale, after = std::min(size.x, size.y);
    const double scale = hasAutomaticAngle && before > 0 ? after / before : 1;
    angle = std::atan(std::tan(half) * scale) * 360 / std::numbers::pi;
    hasViewVector = graphic.option(Graphic3DOption::ViewVector).display() != BuiltinSymbol(Symbol::Automatic);
}

FloatPoint ViewPress::inSquare(NPoint point) const
{
    const double side = std::max(std::min(picture.width(), picture.height()), 1);
    return {(2.0 * point.x - picture.left - picture.right) / side,
            (double(picture.top) + picture.bottom - 2.0 * point.y) / side};
}

void ViewPress::setView(GTVector const& eye, GTVector const& vertical)
{
    PlotBox const& box = start.plotBox();
    if (hasViewVector)
        add(NMenuCommand::Graphics3DBoxOptionsViewVector,
            MakeListExpr(std::array{toList(box.toPlot(eye)), toList(box.toPlot(start.viewCenter()))}));
    else
        add(NMenuCommand::Graphics3DBoxOptionsViewPoint, toList(eye));
    // It is given in parts of the ranges.
    GTVector scaled;
    for (int axis = 0; axis < 3; ++axis)
        scaled[axis] = box.ratios[axis] > 0 ? vertical[axis] / box.ratios[axis] : 0;
    add(NMenuCommand::Graphics3DBoxOptionsViewVertical, toList(Normalized(scaled)));
}

// What lies under the mouse follows it, as if it were on a ball, or turns around the middle beside that.
void ViewPress::rotate(FloatPoint const& from, FloatPoint const& to)
{
    const auto onBall = [](FloatPoint const& point) {
        const double square = point.x * point.x + point.y * point.y;
        return square < 1 ? GTVector{point.x, point.y, std::sqrt(1 - square)}
                          : Normalized(GTVector{point.x, point.y, 0});
    };
    GTVector axis;
    double turn;
    if (scheme == RotationScheme::TrackBall) {
        axis = {from.y - to.y, to.x - from.x, 0};
        turn = Length(axis);
    } else {
        axis = Cross(onBall(from), onBall(to));
        turn = std::atan2(Length(axis), Dot(onBall(from), onBall(to)));
    }
    // From the picture, whose z axis comes towards the eye, to the box; the eye goes the other way.
    GTMatrix const& toEye = start.viewMatrix();
    const auto row = [&toEye](int i) { return Normalized(GTVector{toEye[i][0], toEye[i][1], toEye[i][2]}); };
    const GTVector around = row(0) * axis.x + row(1) * axis.y - row(2) * axis.z;
    GTMatrix turned;
    turned.setRotation(-turn, around);
    GTVector const& center = start.viewCenter();
    setView(center + turned.mapVector(start.eye() - center), turned.mapVector(row(1)));
}

// Around the vertical axis, and over the poles.
void ViewPress::turnGlobe(double aside, double upward)
{
    constexpr double leastTilt = 1e-6;
    const GTVector center = start.viewCenter(), way = start.eye() - center;
    const double distance = Length(way);
    double longitude = std::atan2(way.y, way.x), tilt = std::acos(std::clamp(way.z / distance, -1.0, 1.0));
    double up = start.viewVertical().z >= 0 ? 1 : -1;
    longitude -= 2 * aside * up;
    tilt -= -2 * upward * up;
    tilt = std::remainder(tilt, 2 * std::numbers::pi);
    if (tilt < 0) {
        up = -up;
        longitude += std::numbers::pi;
        tilt = -tilt;
    }
    tilt = std::clamp(tilt, leastTilt, std::numbers::pi - leastTilt);
    const GTVector direction = {std::cos(longitude) * std::sin(tilt), std::sin(longitude) * std::sin(tilt),
                                std::cos(tilt)};
    setView(center + direction * distance, {0, 0, up});
}

bool ViewPress::dragTo(Box& root, GraphicsDrag const& drag)
{
    auto* const graphic = static_cast<Graphics3DBox*>(place.findIn(root));
    if (!graphic)
        return false;
    const FloatPoint from = inSquare(drag.start), to = inSquare(drag.now);
    const double aside = to.x - from.x, upward = to.y - from.y;
    rules.clear();
    const auto setAngle = [this](double degrees) {
        add(NMenuCommand::Graphics3DBoxOptionsViewAngle,
            MakeRealExpr(std::clamp(degrees, 0.001, 179.999) * std::numbers::pi / 180));
    };
    switch (motion) {
    case ViewMotion::Rotate:
        if (scheme == RotationScheme::Globe)
            turnGlobe(aside, upward);
        else
            rotate(from, to);
        if (hasAutomaticAngle)
            setAngle(angle);
        if (hasAutomaticAngle && keepsSize)
            add(NMenuCommand::Graphics3DBoxOptionsSphericalRegion, Symbol::True);
        break;
    case ViewMotion::Zoom:
        setAngle(angle - 25 * upward);
        break;
    case ViewMotion::Pan: {
        // Half the square is half the picture's smaller side.
        FloatRect const& image = start.imageRange();
        const double half = std::min(image.right - image.left, image.top - image.bottom) / 2;
        const FloatPoint imageCenter = start.imageCenter();
        const GTVector center = start.viewCenter();
        PlotBox const& box = start.plotBox();
        GTVector scaled;
        for (int axis = 0; axis < 3; ++axis)
            scaled[axis] = box.ratios[axis] > 0 ? center[axis] / box.ratios[axis] + 0.5 : 0.5;
        add(NMenuCommand::Graphics3DBoxOptionsViewCenter,
            MakeListExpr(std::array{toList(scaled), MakeListExpr({1 - imageCenter.x + half * aside,
                                                                  1 - imageCenter.y + half * upward})}));
        break;
    }
    }
    add(NMenuCommand::GraphicsBoxOptionsImageSize, MakeListExpr({size.x, size.y}));
    graphic->setMoving(true);
    ChangeGraphicOptions(*graphic, rules);
    return true;
}

void ViewPress::end(Box& root)
{
    auto* const graphic = static_cast<Graphics3DBox*>(place.findIn(root));
    if (!graphic)
        return;
    graphic->setMoving(false);
    // Its axes may stand elsewhere now.
    graphic->invalidateFormat();
}

}

std::unique_ptr<GraphicsPress> PressView(Graphics3DBox const& graphic, ViewMotion motion)
{
    return std::make_unique<ViewPress>(graphic, motion);
}

MouseCursor CursorOverView(Graphics3DBox const& graphic, NPoint point, ViewMotion motion)
{
    if (motion != ViewMotion::Rotate)
        return motion == ViewMotion::Zoom ? MouseCursor::Zoom : MouseCursor::Pan;
    return ViewPress(graphic, motion).turnsInPlane(point) ? MouseCursor::Spin : MouseCursor::Rotate;
}
