#include "Editing/SelectionPainting.h"

#include "Drawing/GFX.h"
#include "Drawing/Port.h"

void PaintCaret(NRect const& caret, double magnification)
{
    NRect visible = caret;
    if (magnification > 0)
        visible.right = caret.left + FixCoord((caret.right - caret.left) / magnification);
    GFXInvertRect(GetCurrentGraphics(), visible);
}

void PaintHighlight(std::array<NRect, 3> const& lines, bool isActive)
{
    NGraphics* const graphics = GetCurrentGraphics();
    // From the last one up: the frames of lines that follow each other touch.
    bool hasLineBelow = false;
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        if (line->isEmpty())
            continue;
        NRect rect = *line;
        if (isActive) {
            GFXHighlightRect(graphics, rect);
            continue;
        }
        if (hasLineBelow)
            rect.bottom += FixCoordsPerPoint;
        GFXHighlightRectFrame(graphics, rect);
        hasLineBelow = true;
    }
}
