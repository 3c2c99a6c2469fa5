#include "Drawing/BackEnds/NotebookInvalidationGraphics.h"

#include "Drawing/WindowArea.h"
#include "Foundation/EntryGuard.h"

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
    const EntryGuard entry(isFlushing);
    if (!entry)
        return;
    endDrawing();
    getWindow()->drawNow();
}
