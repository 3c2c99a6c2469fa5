#include "Drawing/BackEnds/NotebookInvalidationGraphics.h"

#include "Drawing/WindowArea.h"

NotebookInvalidationGraphics::NotebookInvalidationGraphics(MacWindow* window,
                                                           std::shared_ptr<NGraphics> measuring)
    : RectangleGraphics(window), measuring(std::move(measuring))
{}

void NotebookInvalidationGraphics::endDrawing()
{
    const NRect touched = getBounds();
    resetBounds();
    if (touched != EmptyRect)
        getWindow()->invalidate(ToWindowArea(*getWindow(), touched));
}

void NotebookInvalidationGraphics::flush()
{
    if (isFlushing)
        return;
    isFlushing = true;
    endDrawing();
    getWindow()->drawNow();
    isFlushing = false;
}
