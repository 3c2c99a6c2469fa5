#include "Controls/PanelBox.h"

#include "Boxes/BoxStyles.h"
#include "Controls/ClippedContent.h"
#include "Drawing/Controls/ControlMeasures.h"
#include "Drawing/Graphics.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"

CellStyle* PanelBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    return StyleOnGround(style, option(ControlOption::Background).colorValue());
}

Rect PanelBox::frameBorder() const
{
    if (!hasFrame())
        return EmptyRect;
    PanelInfo info;
    describe(info, EmptyRect);
    info.content = {0, 0, 100 * FixCoordsPerPoint, 100 * FixCoordsPerPoint};
    ControlMeasures().layOutPanel(info);
    return {info.content.left - info.bounds.left, info.content.top - info.bounds.top,
            info.bounds.right - info.content.right, info.bounds.bottom - info.content.bottom};
}

void PanelBox::drawControl(Graphics& graphics, Rect const& frame) const
{
    if (!hasFrame())
        return;
    PanelInfo info;
    describe(info, frame);
    info.content = info.outer = frame;
    info.windowFrame = WindowFrame::ModelessDialog;
    graphics.drawControl(info);
}

bool PanelBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return DrawWithClippedContent(*this, contentPlace, x, y, position, data);
}

bool PanelBox::isStrippedOnInput() const
{
    return optionValues()->option(CommandOrOption::PanelBoxOptionsStripOnInput)->boolValue();
}
