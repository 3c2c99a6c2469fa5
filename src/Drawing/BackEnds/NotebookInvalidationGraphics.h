// Stands in for a window's drawing object while the window defers its redrawing: what would be drawn is
// invalidated, and the next update draws it.
#pragma once

#include "Drawing/BackEnds/RectangleGraphics.h"

#include <memory>

class NotebookInvalidationGraphics final : public RectangleGraphics
{
public:
    // Sizes of controls are the real object's, so that what is formatted meanwhile fits.
    NotebookInvalidationGraphics(MacWindow* window, std::shared_ptr<NGraphics> measuring);

    // Invalidates what was touched.
    void endDrawing() override;
    // Invalidates it and has the window drawn at once.
    void flush() override;

    NPoint controlSize(ControlInfo const& info) override { return measuring->controlSize(info); }

private:
    const std::shared_ptr<NGraphics> measuring;
    bool isFlushing = false;
};
