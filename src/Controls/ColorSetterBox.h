// A colour, and a way to another one: the desktop's dialog behind a swatch, a spectrum to pick from, or both.
#pragma once

#include "Controls/ControlBox.h"

class BoxArguments;
class NBitmap;
class NGraphics;

class ColorSetterBox final : public ConcreteBox<ColorSetterBox, ControlBox>
{
public:
    ColorSetterBox(BoxTypeNumber number, BoxMetaclassRef metaclass);
    ColorSetterBox(ColorSetterBox const& other);
    ~ColorSetterBox() override;

    static BoxSlot read(BoxArguments& arguments);

    TypedColor color() const;
    ExprRef shownValue() const override;
    std::unique_ptr<ControlPress> press(ControlPoint const& at) override;

    // Where they stand in the box; empty for what the appearance leaves out.
    struct Areas
    {
        NRect swatch = EmptyRect, spectrum = EmptyRect;
    };
    Areas areas(NRect const& frame) const;
    NRect const& frame() const { return frameRect; }

protected:
    void measureContent(ControlFrame& frame) override;
    void drawControl(NGraphics& graphics, NRect const& frame) const override;
    ButtonKind frameKind() const override { return ButtonKind::None; } // it is drawn inside
    ImageSize resolveSize(FormatExtent const& available) const override;

private:
    bool hasSwatch() const;
    bool hasSpectrum() const;

    mutable FERef<NBitmap> picture;
};

// The colour there, by fractions of the width and the height: hues from left to right, white above and black
// below, and a strip of greys at the bottom.
RGBColor SpectrumColor(double across, double down);
