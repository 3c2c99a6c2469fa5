#include "Controls/PanelBox.h"

#include "Boxes/BoxStyles.h"
#include "Controls/ClippedContent.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/NGraphics.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/NoteFont.h"

sCellStyle* PanelBox::childStyle(sCellStyle* style, int, FormatInfo*) const
{
    return StyleOnGround(style, option(ControlOption::Background).colorValue());
}

NRect PanelBox::frameBorder() const
{
    if (!hasFrame())
        return EmptyRect;
    PanelInfo info;
    describe(info, EmptyRect);
    info.content = {0, 0, 100 * FixCoordsPerPoint, 100 * FixCoordsPerPoint};
    ControlMeasures().getPanelInfo(info);
    return {info.content.left - info.bounds.left, info.content.top - info.bounds.top,
            info.bounds.right - info.content.right, info.bounds.bottom - info.content.bottom};
}

void PanelBox::drawControl(NGraphics& graphics, NRect const& frame) const
{
    if (!hasFrame())
        return;
    constexpr int dialogWindow = 2; // whose background panels have
    PanelInfo info;
    describe(info, frame);
    info.content = info.outer = frame;
    info.windowFrame = dialogWindow;
    graphics.drawControl(info);
}

bool PanelBox::drawFunc(int x, int y, int position, DrawData& data)
{
    return DrawWithClippedContent(*this, contentPlace, x, y, position, data);
}

bool PanelBox::isStrippedOnInput() const
{
    return metaclass()->option(NMenuCommand::PanelBoxOptionsStripOnInput)->boolValue();
}
