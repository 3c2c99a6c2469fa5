// A thumb on a track, for a number in a range or one of a list of values.
#pragma once

#include "Controls/ControlBox.h"
#include "Controls/KeySteps.h"

#include "Boxes/BoxOptionPlaces.h"
class BoxArguments;
class Graphics;

class SliderBox final : public ConcreteBox<SliderBox, ControlBox>
{
public:
    SliderBox(BoxTypeNumber number, BoxOptionsRef optionValues);

    static BoxSlot read(BoxArguments& arguments);

    FloatIterator const& range() const { return value(SecondValue)->iteratorValue(); }
    ExprObject const* exclusions() const
    {
        return optionValues()->indexedOption(SliderBoxOption::Exclusions)->value();
    }
    bool isVertical() const;
    ExprRef shownValue() const override;
    ControlForReaders forReaders() const override { return toldAsNumber(ReadableControl::Role::Slider); }

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;
    // The nearest value that it can have.
    void setNumber(double wanted);

protected:
    void measureContent(ControlFrame& frame) override;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    ImageSize resolveSize(FormatLimits const& available) const override;
    ButtonKind frameKind() const override { return ButtonKind::None; }
    Rect frameMargins() const override { return EmptyRect; }
    ControlInfo::Size sizeClass() const override;

private:
    friend class SliderPress;
    SliderInfo infoFor(Rect const& bounds) const;
    SliderKind kind() const;
    double fraction() const;

    KeySteps<double> keySteps;
};
