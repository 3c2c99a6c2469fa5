// A thumb on a square, for a point {x, y}.
#pragma once

#include "Boxes/BoxOptionPlaces.h"
#include "Controls/ControlBox.h"
#include "Controls/KeySteps.h"
#include "Controls/PointRanges.h"

class BoxArguments;
class Graphics;

class Slider2DBox final : public ConcreteBox<Slider2DBox, ControlBox>
{
public:
    Slider2DBox(BoxTypeNumber number, BoxOptionsRef optionValues);

    static BoxSlot read(BoxArguments& arguments);

    PointRange range() const { return PointRangeFor(value(SecondValue)->value(), 1); }
    FloatPoint point() const { return PointIn(value()->value(), 1, range()); }
    ExprObject const* exclusions() const
    {
        return optionValues()->indexedOption(Slider2DBoxOption::Exclusions)->value();
    }
    ExprRef shownValue() const override;
    bool hasPairs() const override { return true; }
    ControlForReaders forReaders() const override { return toldAs(ReadableControl::Role::Canvas); }

    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;
    bool doKeyAction(KeyAction key) override;

    Rect const& area() const { return frameRect; }
    SliderInfo infoFor(Rect const& bounds) const;

protected:
    void measureContent(ControlFrame& frame) override;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    ButtonKind frameKind() const override { return ButtonKind::None; }
    Rect frameMargins() const override { return EmptyRect; }
    ImageSize resolveSize(FormatLimits const& available) const override;
    ControlInfo::Size sizeClass() const override;

private:
    KeySteps<FloatPoint> keySteps;
};
