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

NRect NotebookInvalidationGraphics::buttonFrameRectFromContent(ButtonInfo const& info)
{
    return measuring->buttonFrameRectFromContent(info);
}

NRect NotebookInvalidationGraphics::buttonContentRectFromFrame(ButtonInfo const& info)
{
    return measuring->buttonContentRectFromFrame(info);
}

void NotebookInvalidationGraphics::getSliderSize(SliderInfo const& info, FixCoord& width, FixCoord& height)
{
    measuring->getSliderSize(info, width, height);
}

NPoint NotebookInvalidationGraphics::getProgressBarSize(ProgressBarInfo const& info)
{
    return measuring->getProgressBarSize(info);
}
