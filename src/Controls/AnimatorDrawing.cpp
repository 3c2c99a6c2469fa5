// How an animator and the signs on its buttons look.
#include "Controls/AnimatorBox.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/Values/CompoundValues.h"

#include <initializer_list>

namespace {

// Around the middle of a button; lengths in points.
class Sign
{
public:
    Sign(Graphics& graphics, Rect const& place, double scale, RGBColor const& color)
        : graphics(graphics), middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2},
          scale(scale), color(color)
    {
        graphics.gsave();
        graphics.setForeground(color);
        graphics.setLineWidth(length(1.25));
    }
    ~Sign() { graphics.grestore(); }

    void line(std::initializer_list<FloatPoint> corners) const
    {
        bool isFirst = true;
        for (FloatPoint const& corner : corners) {
            if (isFirst)
                graphics.moveTo(at(corner));
            else
                graphics.lineTo(at(corner));
            isFirst = false;
        }
        graphics.drawPath(PathPaint::Stroke);
    }
    void area(std::initializer_list<FloatPoint> corners) const
    {
        std::vector<Point> points;
        for (FloatPoint const& corner : corners)
            points.push_back(at(corner));
        graphics.fillPolygon(points, &color);
    }

private:
    FixCoord length(double points) const { return RoundedLength(points * scale * FixCoordsPerPoint); }
    Point at(FloatPoint place) const { return {middle.x + length(place.x), middle.y + length(place.y)}; }

    Graphics& graphics;
    Point const middle;
    double const scale;
    RGBColor const color;
};

void drawPlay(Sign const& sign)
{
    sign.area({{-3, -5}, {5, 0}, {-3, 5}});
}

void drawPause(Sign const& sign)
{
    sign.area({{-3.5, -4}, {-1, -4}, {-1, 4}, {-3.5, 4}});
    sign.area({{1, -4}, {3.5, -4}, {3.5, 4}, {1, 4}});
}

void drawChevrons(Sign const& sign, int down)
{
    for (const double place : {-1.5, 2.5})
        sign.line({{-4, down * (place - 1.5)}, {0, down * (place + 1.5)}, {4, down * (place - 1.5)}});
}

void drawDirection(Sign const& sign, AnimationDirection direction)
{
    sign.line({{-5, 0}, {5, 0}});
    if (direction != AnimationDirection::Backward)
        sign.area({{6, 0}, {3, -3}, {3, 3}});
    if (direction != AnimationDirection::Forward)
        sign.area({{-6, 0}, {-3, -3}, {-3, 3}});
}

}

void AnimatorBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    if (shows(AnimatorPart::ProgressSlider))
        drawSlider(graphics, partRect(AnimatorPart::ProgressSlider, frame));
    for (int part = int(AnimatorPart::StepLeftButton); part <= int(AnimatorPart::DirectionButton); ++part)
        if (shows(AnimatorPart(part)))
            drawButton(graphics, AnimatorPart(part), partRect(AnimatorPart(part), frame));
}

void AnimatorBox::drawSlider(Graphics& graphics, Rect const& place) const
{
    const Animation run = animation();
    if (run.isUnbounded()) {
        constexpr double phasePerSecond = 0.1;
        ProgressBarInfo info;
        describe(info, place);
        info.value = -1;
        info.phase = (number() - run.minimum) / run.speed() * phasePerSecond;
        graphics.drawControl(info);
        return;
    }
    SliderInfo info;
    describe(info, place);
    info.kind = SliderKind::Horizontal;
    info.pressed = pressedPart == AnimatorPart::ProgressSlider;
    info.hover = info.hover && hoveredPart == AnimatorPart::ProgressSlider;
    const double length = run.maximum - run.minimum;
    info.value = length == 0 ? 0 : (number() - run.minimum) / length;
    graphics.drawControl(info);
}

void AnimatorBox::drawButton(Graphics& graphics, AnimatorPart part, Rect const& place) const
{
    ButtonInfo info;
    describe(info, place);
    info.kind = ButtonKind::Palette;
    info.pressed = pressedPart == part;
    info.hover = info.hover && hoveredPart == part;
    graphics.drawControl(info);

    constexpr RGBColor dimmed{0xA0A0, 0xA0A0, 0xA0A0};
    const Sign sign(graphics, place, GetFontMagnificationRatio(resolvedStyle->font),
                    isEnabled() ? ShownFontColor(resolvedStyle->font) : dimmed);
    using enum AnimatorPart;
    switch (part) {
    case StepLeftButton:
        return sign.line({{-4, 0}, {4, 0}});
    case StepRightButton:
        sign.line({{-4, 0}, {4, 0}});
        return sign.line({{0, -4}, {0, 4}});
    case PlayButton:
    case ResetPlayButton:
        return drawPlay(sign);
    case PauseButton:
        return drawPause(sign);
    case PlayPauseButton:
        return isPaused() ? drawPlay(sign) : drawPause(sign);
    case ResetButton:
        sign.line({{-3.5, -4}, {-3.5, 4}});
        return sign.line({{-2, 0}, {3, -4}, {3, 4}, {-2, 0}});
    case FasterButton:
        return drawChevrons(sign, -1);
    case SlowerButton:
        return drawChevrons(sign, 1);
    default:
        return drawDirection(sign, animation().direction);
    }
}
