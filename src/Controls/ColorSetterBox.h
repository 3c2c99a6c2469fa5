// A colour, and a way to another one: the desktop's dialog behind a swatch, a spectrum to pick from, or both.
#pragma once

#include "Controls/ControlBox.h"

class BoxArguments;
class Bitmap;
class Graphics;

class ColorSetterBox final : public ConcreteBox<ColorSetterBox, ControlBox>
{
public:
    ColorSetterBox(BoxTypeNumber number, BoxOptionsRef optionValues);
    ColorSetterBox(ColorSetterBox const& other);
    ~ColorSetterBox() override;

    static BoxSlot read(BoxArguments& arguments);

    TypedColor color() const;
    ExprRef shownValue() const override;
    bool takesAnswers() const override { return true; }
    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;

    // Where they stand in the box; empty for what the appearance leaves out.
    struct Areas
    {
        Rect swatch = EmptyRect, spectrum = EmptyRect;
    };
    Areas areas(Rect const& frame) const;
    Rect const& frame() const { return frameRect; }

protected:
    void measureContent(ControlFrame& frame) override;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    ButtonKind frameKind() const override { return ButtonKind::None; } // it is drawn inside
    ImageSize resolveSize(FormatLimits const& available) const override;

private:
    bool hasSwatch() const;
    bool hasSpectrum() const;

    mutable CountedRef<Bitmap> picture;
};

// The colour there, by fractions of the width and the height: hues from left to right, white above and black
// below, and a strip of greys at the bottom.
RGBColor SpectrumColor(double across, double down);
