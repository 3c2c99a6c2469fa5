#include "Boxes/Tokens/LargeOpBox.h"

#include "Boxes/Traversal.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Options/CellStyle.h"

void LargeOpBox::measure()
{
    BasicBox::measure();
    if (!cstyle)
        return;
    const FixCoord axis = GetNoteFontMetrics(inheritedStyle->font).axisOffset;
    verticalShift = (ascent - descent) / 2 - axis;
    ascent -= verticalShift;
    descent += verticalShift;
}

bool LargeOpBox::drawFunc(int x, int y, int position, DrawData& data)
{
    return BasicBox::drawFunc(x, y + verticalShift, position, data);
}
