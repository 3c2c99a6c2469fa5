#include "Layout/Lines/LineWrapBox.h"

#include "Foundation/Assertions.h"

void LineWrapBox::discardLines()
{
    breaks.clear();
    breakWidth = -1;
}

NPoint LineWrapBox::virtualPointToPhysicalPoint(NPoint point) const
{
    if (!FEAssert(!breaks.empty()))
        return {};
    auto line = breaks.begin();
    for (; line + 1 != breaks.end() && point.x >= line->width; ++line) {
        point.x -= line->width;
        point.y += (line + 1)->advance;
    }
    return {point.x + line->left, point.y};
}

bool LineWrapBox::isLineStart(int character, bool* isAfterLineBreak) const
{
    bool isAfterBreak = false;
    for (LineBreak const& line : breaks) {
        if (character <= 0) {
            if (isAfterLineBreak)
                *isAfterLineBreak = isAfterBreak;
            return character == 0;
        }
        character -= line.nChars;
        isAfterBreak = line.lastCharIsLineBreak;
    }
    return false;
}
