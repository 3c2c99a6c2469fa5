// Shows how far a value has come in its range; without an end to that, that something goes on.
#pragma once

#include "Controls/ControlBox.h"

class BoxArguments;
class NGraphics;

class ProgressIndicatorBox final : public ConcreteBox<ProgressIndicatorBox, ControlBox>
{
public:
    ProgressIndicatorBox(BoxTypeNumber number, BoxMetaclassRef metaclass);

    static BoxSlot read(BoxArguments& arguments);

    bool isOperable() const override { return false; }

protected:
    void measureContent(ControlFrame& frame) override;
    void drawControl(NGraphics& graphics, NRect const& frame) const override;
    ButtonKind frameKind() const override { return ButtonKind::None; }
    NRect frameMargins() const override { return EmptyRect; }
    ImageSize resolveSize(FormatExtent const& available) const override;
    ControlInfo::Size sizeClass() const override;

private:
    FloatIterator const& range() const { return value(SecondValue)->iteratorValue(); }
};
