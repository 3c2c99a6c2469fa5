#include "Boxes/Tokens/LargeOperatorBox.h"

#include "Boxes/BoxWalks.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Options/CellStyle.h"

void LargeOperatorBox::measure()
{
    BasicBox::measure();
    if (!resolvedStyle)
        return;
    const FixCoord axis = GetFontMetrics(inheritedStyle->font).axisOffset;
    verticalShift = (ascent - descent) / 2 - axis;
    ascent -= verticalShift;
    descent += verticalShift;
}

bool LargeOperatorBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return BasicBox::draw(x, y + verticalShift, position, data);
}
