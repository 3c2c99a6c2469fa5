#include "Controls/AnimatorBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/CellServices.h"
#include "Boxes/EvaluationServices.h"
#include "Controls/ControlFrame.h"
#include "Controls/ControlPress.h"
#include "Controls/ControlValues.h"
#include "Controls/ReadControl.h"
#include "Controls/TickSpacing.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Time1900.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/KeywordTypes.h"
#include "Options/Values/CompoundValues.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cmath>

namespace {

using enum AnimatorPart;
using enum TextResource;

struct PartLayout
{
    AnimatorPart part;
    AnimatorElement element;
    double width; // points
    TextResource tooltip;
    bool endsGroup = false;
};

// From left to right, behind the slider.
constexpr PartLayout Buttons[] = {
    {StepLeftButton, AnimatorElement::StepLeftButton, 18, toolTipAnimatorStepLeft},
    {PlayButton, AnimatorElement::PlayButton, 25, toolTipAnimatorPlay},
    {ResetPlayButton, AnimatorElement::ResetPlayButton, 25, toolTipAnimatorResetPlay},
    {PauseButton, AnimatorElement::PauseButton, 18, toolTipAnimatorPause},
    {PlayPauseButton, AnimatorElement::PlayPauseButton, 18, toolTipAnimatorPause},
    {ResetButton, AnimatorElement::ResetButton, 18, toolTipAnimatorReset},
    {StepRightButton, AnimatorElement::StepRightButton, 18, toolTipAnimatorStepRight, true},
    {FasterButton, AnimatorElement::FasterSlowerButtons, 18, toolTipAnimatorFaster},
    {SlowerButton, AnimatorElement::FasterSlowerButtons, 18, toolTipAnimatorSlower, true},
    {DirectionButton, AnimatorElement::DirectionButton, 20, toolTipAnimatorForward, true}};
constexpr double Gap = 4;

class ButtonHold final : public ControlPress
{
public:
    ButtonHold(AnimatorBox& animator, AnimatorPart part) : animator(animator), part(part)
    {
        animator.press(part);
    }
    void dragTo(ControlPoint const& at) override
    {
        animator.press(animator.partAt(at.point) == part ? part : None);
    }
    void release(ControlPoint const& at) override
    {
        animator.press(None);
        if (animator.partAt(at.point) == part)
            animator.act(part);
    }

private:
    AnimatorBox& animator;
    AnimatorPart const part;
};

class SliderHold final : public ControlPress
{
public:
    SliderHold(AnimatorBox& animator, ControlPoint const& at) : animator(animator)
    {
        animator.press(ProgressSlider);
        animator.hold(true);
        dragTo(at);
    }

    void dragTo(ControlPoint const& at) override
    {
        const Rect track = animator.partRect(ProgressSlider, animator.frame());
        const double place =
            track.width() > 0 ? std::clamp(double(at.point.x - track.left) / track.width(), 0.0, 1.0) : 0;
        const Animation run = animator.animation();
        const double value = run.minimum + place * (run.maximum - run.minimum);
        if (value != last)
            animator.showValue(value, ChangePhase::AllAtOnce);
        last = value;
    }
    void release(ControlPoint const& at) override
    {
        dragTo(at);
        animator.press(None);
        animator.hold(false);
    }

private:
    AnimatorBox& animator;
    double last = NAN;
};

}

AnimatorBox::AnimatorBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{
    assumeValue(SecondValue, CommandOrOption::FEFloatIterator, MakeListExpr({0., 1.}).get());
}

AnimatorBox::AnimatorBox(AnimatorBox const& other)
    : ConcreteBox(other), isFinished(other.isFinished), clock(other.clock)
{}

BoxSlot AnimatorBox::read(BoxArguments& arguments)
{
    return ReadControl<AnimatorBox>(arguments, CommandOrOption::FEFloatIterator);
}

// The buttons change options, which are saved with the animator.
void AnimatorBox::setOption(Option::Place which, ExprObject const* newValue)
{
    std::unique_ptr<BoxOptions> changed = optionValues()->clone();
    changed->setOptionFromExpr(type().firstOption + int(which), newValue);
    setOptionValues(BoxOptions::intern(std::move(changed)));
    nextFrame = 0;
    valueChanged(hasValueOfItsOwn());
}

void AnimatorBox::takePlaceOf(AnimatorBox const& replaced)
{
    std::unique_ptr<BoxOptions> changed = optionValues()->clone();
    for (const auto which : {Option::PausedTime, Option::AnimationRate, Option::AnimationDirection})
        if (ExprObject const* const now = replaced.option(which).written(); now != option(which).written())
            changed->setOptionFromExpr(type().firstOption + int(which), now);
    setOptionValues(BoxOptions::intern(std::move(changed)));
    isFinished = replaced.isFinished;
    clock = replaced.clock;
    shownTime = replaced.shownTime;
    nextFrame = 0;
    invalidateFormat();
}

// Time.

Animation AnimatorBox::animation() const
{
    FloatIterator const& range = value(SecondValue)->iteratorValue();
    const auto given = [this](Option::Place which, double otherwise) {
        const double number = option(which).doubleValue();
        return number == OptionCode::Automatic || number == 0 ? otherwise : number;
    };
    Animation run;
    run.minimum = range.minimum;
    run.maximum = range.maximum;
    run.step = range.step;
    run.duration = option(Option::DefaultDuration).doubleValue();
    run.rate = given(Option::AnimationRate, 0);
    run.refreshRate = std::clamp(given(Option::RefreshRate, run.refreshRate), 0.01, 1000.0);
    run.repetitions = option(Option::AnimationRepetitions).doubleValue();
    run.direction = option(Option::AnimationDirection).keywordValue<AnimationDirection>();
    return run;
}

bool AnimatorBox::isPaused() const
{
    return option(Option::PausedTime).doubleValue() != OptionCode::Automatic;
}

double AnimatorBox::animationTime() const
{
    return isPaused() ? option(Option::PausedTime).doubleValue() : clock.time();
}

// With DisplayAllSteps it stays behind rather than leave a step out.
double AnimatorBox::frameTime(Animation const& run) const
{
    const double time = animationTime();
    const bool showsAll = option(Option::DisplayAllSteps).boolValue() && run.step != 0 && run.speed() != 0;
    return showsAll ? std::min(time, shownTime + std::abs(run.step / run.speed())) : time;
}

void AnimatorBox::setPaused(double time)
{
    setOption(Option::PausedTime, MakeRealExpr(time).get());
}

void AnimatorBox::goToTime(double time)
{
    isFinished = false;
    nextFrame = 0;
    shownTime = time;
    if (isPaused())
        setPaused(time);
    else
        clock.set(time);
}

double AnimatorBox::number() const
{
    return FloatIteratorNumericValue(value(SecondValue)->iteratorValue(), value()->value());
}

void AnimatorBox::resume()
{
    constexpr double almost = 1e-6;
    const Animation run = animation();
    const double time = run.timeFor(number());
    shownTime = isFinished || run.isOver(time + almost) ? 0 : time;
    clock.set(shownTime);
    isFinished = false;
    setOption(Option::PausedTime, BuiltinSymbol(Symbol::Automatic));
}

void AnimatorBox::changeSpeed(double factor)
{
    const double speed = animation().speed(), time = animationTime();
    if (speed == 0)
        return;
    setOption(Option::AnimationRate, MakeRealExpr(std::abs(speed) * factor).get());
    goToTime(time / factor);
}

void AnimatorBox::changeDirection()
{
    const Animation run = animation();
    const double value = run.at(animationTime()).value;
    char const* const next = run.direction == AnimationDirection::Forward ? "Backward"
                             : run.direction == AnimationDirection::Backward && !run.isUnbounded()
                                 ? "ForwardBackward"
                                 : "Forward";
    setOption(Option::AnimationDirection, MakeSymbolExpr(next).get());
    goToTime(animation().timeFor(value));
}

void AnimatorBox::showValue(double wanted, ChangePhase phase)
{
    const Animation run = animation();
    constexpr int positions = 1000;
    FloatIterator const& range = value(SecondValue)->iteratorValue();
    const double snapped = SnapControlValue(range, wanted, positions, option(Option::Exclusions).value());
    goToTime(run.timeFor(snapped));
    BeginTemporaryControlActive(resolvedStyle);
    setValue(FloatIteratorValueExpr(range, snapped), phase);
}

void AnimatorBox::act(AnimatorPart part)
{
    constexpr double faster = 1.25, slower = 0.8;
    const auto stepBy = [this](int direction) {
        const Animation run = animation();
        const double usual = run.isUnbounded()
                                 ? 1
                                 : ComputeTickSpacing(std::min(run.minimum, run.maximum),
                                                      std::max(run.minimum, run.maximum) + 1e-9, 5)
                                       .step;
        const double step = run.step != 0 ? std::abs(run.step) : usual;
        showValue(number() + direction * step, ChangePhase::AllAtOnce);
    };
    switch (part) {
    case StepLeftButton:
        return stepBy(-1);
    case StepRightButton:
        return stepBy(1);
    case PlayButton:
        return isPaused() ? resume() : void();
    case PauseButton:
        return isPaused() ? void() : setPaused(animationTime());
    case PlayPauseButton:
        return isPaused() ? resume() : setPaused(animationTime());
    case ResetPlayButton:
        isFinished = true;
        return resume();
    case ResetButton:
        return animation().isUnbounded() && animation().minimum < OptionCode::MinusInfinity
                   ? void()
                   : showValue(animation().minimum, ChangePhase::AllAtOnce);
    case FasterButton:
        return changeSpeed(faster);
    case SlowerButton:
        return changeSpeed(slower);
    case DirectionButton:
        return changeDirection();
    default:
        return;
    }
}

// Mouse and keys.

std::unique_ptr<ControlPress> AnimatorBox::press(ControlPoint const& at)
{
    const AnimatorPart part = partAt(at.point);
    if (part == ProgressSlider)
        return animation().isUnbounded() ? std::make_unique<ControlPress>()
                                         : std::make_unique<SliderHold>(*this, at);
    return part == None ? std::make_unique<ControlPress>() : std::make_unique<ButtonHold>(*this, part);
}

void AnimatorBox::press(AnimatorPart part)
{
    if (std::exchange(pressedPart, part) != part)
        redraw();
}

void AnimatorBox::hoverAt(Point point)
{
    const AnimatorPart part = partAt(point);
    if (std::exchange(hoveredPart, part) != part)
        redraw();
}

// That of the frame at which it stands.
ExprRef AnimatorBox::shownValue() const
{
    return FloatIteratorValueExpr(value(SecondValue)->iteratorValue(), animation().at(animationTime()).value);
}

bool AnimatorBox::doKeyAction(KeyAction key)
{
    const bool isForward = key == KeyAction::Right || key == KeyAction::Up;
    act(key == KeyAction::Press ? PlayPauseButton : isForward ? StepRightButton : StepLeftButton);
    return true;
}

// Layout.

bool AnimatorBox::shows(AnimatorPart part) const
{
    const auto elements = option(Option::AppearanceElements).keywordsValue<AnimatorElement>();
    if (part == ProgressSlider)
        return elements.has(AnimatorElement::ProgressSlider);
    const auto found = std::ranges::find(Buttons, part, &PartLayout::part);
    return found != std::end(Buttons) && elements.has(found->element);
}

FixCoord AnimatorBox::magnified(double points) const
{
    return PointsFor(resolvedStyle, points);
}

FixCoord AnimatorBox::buttonsWidth() const
{
    double width = 0;
    bool isGroupOpen = false;
    for (PartLayout const& button : Buttons) {
        if (shows(button.part)) {
            width += button.width;
            isGroupOpen = true;
        }
        if (button.endsGroup && std::exchange(isGroupOpen, false))
            width += Gap;
    }
    return magnified(width);
}

Rect AnimatorBox::partRect(AnimatorPart wanted, Rect const& area) const
{
    Rect rect = area;
    FixCoord left = area.right - buttonsWidth();
    if (wanted == ProgressSlider) {
        rect.right = left;
        return shows(wanted) ? rect : EmptyRect;
    }
    bool isGroupOpen = false;
    left += shows(ProgressSlider) ? magnified(Gap) : 0;
    for (PartLayout const& button : Buttons) {
        const FixCoord width = shows(button.part) ? magnified(button.width) : 0;
        if (button.part == wanted) {
            rect.left = left;
            rect.right = left + width;
            return width > 0 ? rect : EmptyRect;
        }
        left += width;
        isGroupOpen = isGroupOpen || width > 0;
        if (button.endsGroup && std::exchange(isGroupOpen, false))
            left += magnified(Gap);
    }
    return EmptyRect;
}

AnimatorPart AnimatorBox::partAt(Point point) const
{
    for (int part = int(ProgressSlider); part <= int(DirectionButton); ++part)
        if (const Rect rect = partRect(AnimatorPart(part), frameRect);
            !rect.isEmpty() && rect.contains(point))
            return AnimatorPart(part);
    return None;
}

ExprRef AnimatorBox::tooltipAt(Point point) const
{
    auto const* const button = std::ranges::find(Buttons, partAt(point), &PartLayout::part);
    if (button == std::end(Buttons))
        return nullptr;
    TextResource text = button->tooltip;
    const AnimationDirection direction = animation().direction;
    if (button->part == PlayPauseButton && isPaused())
        text = toolTipAnimatorPlay;
    if (button->part == DirectionButton && direction != AnimationDirection::Forward)
        text = direction == AnimationDirection::Backward ? toolTipAnimatorBackward
                                                         : toolTipAnimatorForwardBackward;
    return MakeStringExpr(GetTextResourceString(text));
}

ControlInfo::Size AnimatorBox::sizeClass() const
{
    if (ControlBox::option(ControlOption::Appearance).appearanceValue().size != AppearanceSize::Automatic)
        return ControlBox::sizeClass();
    double const* const sizes = ControlBox::option(ControlOption::ImageSize).doubleValues();
    return ControlSizeForLength(sizes[3], sizes[1], {150, 250, 450});
}

ImageSize AnimatorBox::resolveSize(FormatLimits const& available) const
{
    ImageSize size = ResolveImageSizeOption(ControlBox::option(ControlOption::ImageSize), available,
                                            GetFontMagnificationRatio(resolvedStyle->font));
    const double asked = ControlBox::option(ControlOption::ImageSize).doubleValues()[1];
    if (!shows(ProgressSlider))
        size.width = buttonsWidth();
    else if (asked < 0 && asked != OptionCode::ImageFull)
        size.width = (size.isWidthAutomatic ? magnified(NamedSizes().medium) : size.width) + buttonsWidth() +
                     magnified(Gap);
    if (ControlBox::option(ControlOption::ImageSize).doubleValues()[3] < 0) {
        constexpr double leastButton = 18;
        SliderInfo info;
        describe(info, EmptyRect);
        info.kind = SliderKind::Horizontal;
        const auto [width, height] = ControlMeasures().controlSize(info);
        size.height = std::max(height, magnified(leastButton));
    }
    size.isWidthAutomatic = size.isHeightAutomatic = false;
    return size;
}

void AnimatorBox::measureContent(ControlFrame& frame)
{
    showFrame(frame);
    setMetrics(frame.size().width, 0, frame.size().height);
}

// A run that nobody sees stands still, since nothing lays it out.
void AnimatorBox::showFrame(ControlFrame& frame)
{
    const Animation run = animation();
    clock.setSpeed(GetCellStyleDouble(resolvedStyle, StyleOption::SpeedOfTime));
    const double now = GetSteadyTime1900(), time = frameTime(run);
    FloatIterator const& range = value(SecondValue)->iteratorValue();
    EvaluationContext context(frame.info().place.at(*this));
    const auto show = [&](double number) {
        const double snapped = SnapControlValue(range, number, 0, option(Option::Exclusions).value());
        const ExprRef shown = FloatIteratorValueExpr(range, snapped);
        if (!NumbersEqualWithin(value()->value(), shown.get(), 0))
            assign(context, shown.get(), ChangePhase::AllAtOnce);
    };
    if (isPaused() || held)
        return;
    if (run.isOver(time)) {
        isFinished = true;
        show(run.lastValue());
        std::unique_ptr<BoxOptions> changed = optionValues()->clone();
        changed->setOptionFromExpr(type().firstOption + Option::PausedTime, MakeRealExpr(0).get());
        setOptionValues(BoxOptions::intern(std::move(changed)));
        return;
    }
    constexpr double almost = 0.01;
    if (now >= nextFrame - almost) {
        const Animation::Frame next = run.at(time);
        nextFrame = next.lasts > 0 && clock.speed() > 0 ? now + next.lasts / clock.speed() : 0;
        shownTime = time;
        BeginTemporaryControlActive(resolvedStyle);
        show(next.value);
    }
    if (nextFrame > 0)
        GetEvaluationServices().addUpdateRequest(context, {nextFrame});
}
