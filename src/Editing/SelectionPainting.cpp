#include "Editing/SelectionPainting.h"

#include "Drawing/NGraphics.h"
#include "Options/TypedColor.h"

void PaintCaret(NGraphics& graphics, NRect const& caret, double magnification)
{
    NRect visible = caret;
    if (magnification > 0)
        visible.right = caret.left + FixCoord((caret.right - caret.left) / magnification);
    graphics.invertRect(visible);
}

void PaintHighlight(NGraphics& graphics, std::array<NRect, 3> const& lines, sNoteFont* font, bool isActive)
{
    graphics.gsave();
    graphics.setFont(font);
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
    graphics.grestore();
}

void PaintKeysFrame(NGraphics& graphics, NRect const& control)
{
    TypedColor highlight;
    highlight.parts[0].type = ColorType::System;
    highlight.systemName = "Highlight";
    graphics.gsave();
    graphics.setColor(highlight);
    constexpr FixCoord line = 3 * FixCoordsPerPoint / 2;
    NRect inside = control;
    InsetNRect(inside, line, line);
    for (NRect const& side : {NRect{control.left, control.top, control.right, inside.top},
                              NRect{control.left, inside.bottom, control.right, control.bottom},
                              NRect{control.left, inside.top, inside.left, inside.bottom},
                              NRect{inside.right, inside.top, control.right, inside.bottom}})
        graphics.paintRect(side);
    graphics.grestore();
}
