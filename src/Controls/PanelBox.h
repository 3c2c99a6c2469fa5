// Content on an area of its own, as dialogs and palettes group what belongs together.
#pragma once

#include "Controls/ControlWithContent.h"

class Graphics;

class PanelBox final : public ConcreteBox<PanelBox, ControlWithContent>
{
public:
    using ConcreteBox::ConcreteBox;

    bool isOperable() const override { return false; }
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    bool isStrippedOnInput() const override;

protected:
    void drawControl(Graphics& graphics, Rect const& frame) const override;
    FixCoord automaticFrameMargin() const override { return 8 * FixCoordsPerPoint; }
    Rect frameBorder() const override;
};
