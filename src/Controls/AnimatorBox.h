// Runs a variable through a range as time passes, with buttons to play and pause it, and a slider to drag.
//
// There is no clock of its own: each layout shows the frame of its moment, and asks for the next one when
// that is due.
#pragma once

#include "Boxes/BoxOptionPlaces.h"
#include "Controls/Animation.h"
#include "Controls/ControlBox.h"

class BoxArguments;
class Graphics;

enum class AnimatorPart : std::uint8_t
{
    None,
    ProgressSlider,
    StepLeftButton,
    StepRightButton,
    PlayButton,
    ResetPlayButton,
    PauseButton,
    PlayPauseButton,
    ResetButton,
    FasterButton,
    SlowerButton,
    DirectionButton
};

class AnimatorBox final : public ConcreteBox<AnimatorBox, ControlBox>
{
public:
    AnimatorBox(BoxTypeNumber number, BoxOptionsRef optionValues);
    AnimatorBox(AnimatorBox const& other);

    static BoxSlot read(BoxArguments& arguments);

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    void hoverAt(Point point) override;
    bool doKeyAction(KeyAction key) override;
    ExprRef shownValue() const override;
    ControlForReaders forReaders() const override { return toldAsNumber(ReadableControl::Role::Slider); }

    Animation animation() const;
    bool isPaused() const;
    AnimatorPart partAt(Point point) const;
    // What the button there does; null on none.
    ExprRef tooltipAt(Point point) const;
    // In the place that the animator has.
    Rect partRect(AnimatorPart part, Rect const& area) const;
    Rect const& frame() const { return frameRect; }
    void press(AnimatorPart part); // drawn so
    // What the buttons do.
    void act(AnimatorPart part);
    // The slider: the run goes on from there.
    void showValue(double number, ChangePhase phase);
    void hold(bool isHeld) { held = isHeld; }
    // Undo has put this one in the place of the other: it runs or rests as that did.
    void takePlaceOf(AnimatorBox const& replaced);

protected:
    void measureContent(ControlFrame& frame) override;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    ButtonKind frameKind() const override { return ButtonKind::None; }
    Rect frameMargins() const override { return EmptyRect; }
    ImageSize resolveSize(FormatLimits const& available) const override;
    ControlInfo::Size sizeClass() const override;

private:
    using Option = AnimatorBoxOption;
    OptionValue const& option(Option::Place which) const { return *optionValues()->indexedOption(which); }
    void setOption(Option::Place which, ExprObject const* newValue);
    bool shows(AnimatorPart part) const;
    FixCoord buttonsWidth() const;
    FixCoord magnified(double points) const;
    double number() const;

    double animationTime() const;
    double frameTime(Animation const& run) const;
    // Both when it runs and when it is paused.
    void goToTime(double time);
    void setPaused(double time);
    void resume();
    void changeSpeed(double factor);
    void changeDirection();
    void showFrame(ControlFrame& frame);
    void drawSlider(Graphics& graphics, Rect const& place) const;
    void drawButton(Graphics& graphics, AnimatorPart part, Rect const& place) const;

    bool held = false; // by the mouse: the run waits
    bool isFinished = false;
    AnimationClock clock;
    double shownTime = 0; // of the frame that shows
    double nextFrame = 0;
    AnimatorPart pressedPart = AnimatorPart::None, hoveredPart = AnimatorPart::None;
};
