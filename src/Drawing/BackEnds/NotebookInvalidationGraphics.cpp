#include "Drawing/BackEnds/NotebookInvalidationGraphics.h"

#include "Drawing/WindowArea.h"

NotebookInvalidationGraphics::NotebookInvalidationGraphics(DesktopWindow* window,
                                                           std::shared_ptr<Graphics> measuring)
    : MeasuringGraphics(window), measuring(std::move(measuring))
{}

void NotebookInvalidationGraphics::endDrawing()
{
    const Rect touched = getBounds();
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
