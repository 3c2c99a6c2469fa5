// Stands in for a window's drawing object while the window defers its redrawing: what would be drawn is
// invalidated, and the next update draws it.
#pragma once

#include "Drawing/BackEnds/MeasuringGraphics.h"

#include <memory>

class NotebookInvalidationGraphics final : public MeasuringGraphics
{
public:
    // Sizes of controls are the real object's, so that what is formatted meanwhile fits.
    NotebookInvalidationGraphics(DesktopWindow* window, std::shared_ptr<Graphics> measuring);

    // Invalidates what was touched.
    void endDrawing() override;
    // Invalidates it and has the window drawn at once.
    void flush() override;

    Point controlSize(ControlInfo const& info) override { return measuring->controlSize(info); }

private:
    const std::shared_ptr<Graphics> measuring;
    bool isFlushing = false;
};
