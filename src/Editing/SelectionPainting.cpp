#include "Editing/SelectionPainting.h"

#include "Drawing/NGraphics.h"

void PaintCaret(NGraphics& graphics, NRect const& caret, double magnification)
{
    NRect visible = caret;
    if (magnification > 0)
        visible.right = caret.left + FixCoord((caret.right - caret.left) / magnification);
    graphics.invertRect(visible);
}

void PaintHighlight(NGraphics& graphics, std::array<NRect, 3> const& lines, bool isActive)
{
    // From the last one up: the frames of lines that follow each other touch.
    bool hasLineBelow = false;
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        if (line->isEmpty())
            continue;
        NRect rect = *line;
        if (isActive) {
            graphics.highlightRect(rect);
            continue;
        }
        if (hasLineBelow)
            rect.bottom += FixCoordsPerPoint;
        graphics.highlightRect(rect, true, false, false);
        hasLineBelow = true;
    }
}
