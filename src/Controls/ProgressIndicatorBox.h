// Shows how far a value has come in its range; without an end to that, that something goes on.
#pragma once

#include "Controls/ControlBox.h"

class BoxArguments;
class Graphics;

class ProgressIndicatorBox final : public ConcreteBox<ProgressIndicatorBox, ControlBox>
{
public:
    ProgressIndicatorBox(BoxTypeNumber number, BoxOptionsRef optionValues);

    static BoxSlot read(BoxArguments& arguments);

    bool isOperable() const override { return false; }
    bool isToldToReaders() const override { return true; }
    ControlForReaders forReaders() const override { return toldAsNumber(ReadableControl::Role::Progress); }

protected:
    void measureContent(ControlFrame& frame) override;
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    ButtonKind frameKind() const override { return ButtonKind::None; }
    Rect frameMargins() const override { return EmptyRect; }
    ImageSize resolveSize(FormatLimits const& available) const override;
    ControlInfo::Size sizeClass() const override;

private:
    FloatIterator const& range() const { return value(SecondValue)->iteratorValue(); }
};
