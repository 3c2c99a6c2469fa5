#include "Editing/SelectionPainting.h"

#include "Drawing/Graphics.h"
#include "Options/TypedColor.h"

void PaintCaret(Graphics& graphics, Rect const& caret, double magnification)
{
    Rect visible = caret;
    if (magnification > 0)
        visible.right = caret.left + FixCoord((caret.right - caret.left) / magnification);
    graphics.invertRect(visible);
}

void PaintHighlight(Graphics& graphics, std::array<Rect, 3> const& lines, Font* font, bool isActive)
{
    graphics.gsave();
    graphics.setFont(font);
    // From the last one up: the frames of lines that follow each other touch.
    bool hasLineBelow = false;
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        if (line->isEmpty())
            continue;
        Rect rect = *line;
        if (isActive) {
            graphics.highlightRect(rect);
            continue;
        }
        if (hasLineBelow)
            rect.bottom += FixCoordsPerPoint;
        graphics.highlightFrame(rect);
        hasLineBelow = true;
    }
    graphics.grestore();
}

void PaintKeysFrame(Graphics& graphics, Rect const& control)
{
    TypedColor highlight;
    highlight.parts[0].type = ColorType::System;
    highlight.systemName = "Highlight";
    graphics.gsave();
    graphics.setColor(highlight);
    constexpr FixCoord line = 3 * FixCoordsPerPoint / 2;
    Rect inside = control;
    InsetRect(inside, line, line);
    for (Rect const& side : {Rect{control.left, control.top, control.right, inside.top},
                             Rect{control.left, inside.bottom, control.right, control.bottom},
                             Rect{control.left, inside.top, inside.left, inside.bottom},
                             Rect{inside.right, inside.top, control.right, inside.bottom}})
        graphics.paintRect(side);
    graphics.grestore();
}
