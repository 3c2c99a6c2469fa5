// Content on an area of its own, as dialogs and palettes group what belongs together.
#pragma once

#include "Controls/ChildedControlBox.h"

class NGraphics;

class PanelBox final : public ConcreteBox<PanelBox, ChildedControlBox>
{
public:
    using ConcreteBox::ConcreteBox;

    bool isOperable() const override { return false; }
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    bool isStrippedOnInput() const override;

protected:
    void drawControl(NGraphics& graphics, NRect const& frame) const override;
    FixCoord automaticFrameMargin() const override { return 8 * FixCoordsPerPoint; }
    NRect frameBorder() const override;
};
