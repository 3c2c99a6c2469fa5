#include "Drawing/CurrentGraphics.h"

#include "Containers/Deque.h"
#include "Drawing/BackEnds/NotebookInvalidationGraphics.h"
#include "Drawing/BackEnds/SurfaceGraphics.h"
#include "Drawing/WindowArea.h"
#include "Foundation/Assertions.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <cmath>

GraphicsStackFrame::GraphicsStackFrame(DesktopWindow* window, DesktopWindow* coordinateWindow,
                                       std::shared_ptr<Graphics> theGraphics)
    : window(window), coordinateWindow(coordinateWindow), graphics(std::move(theGraphics))
{}

GraphicsStackFrame::~GraphicsStackFrame() = default;

namespace {

using GraphicsStack = Deque<GraphicsStackFrame*, CountingPolicy<GraphicsStackFrame*>>;

GraphicsStack& ports()
{
    static GraphicsStack stack(256);
    return stack;
}

GraphicsStackFrame* topFrame()
{
    return ports().isEmpty() ? nullptr : ports().peek();
}

void pushFrame(DesktopWindow* window, DesktopWindow* coordinateWindow, std::shared_ptr<Graphics> theGraphics)
{
    const auto frame = CountedRef<GraphicsStackFrame>::make(window, coordinateWindow, std::move(theGraphics));
    if (frame->graphics)
        frame->graphics->beginDrawing();
    ports().push(frame.get());
}

std::shared_ptr<Graphics> const& upToDateGraphics(DesktopWindow* window)
{
    std::shared_ptr<Graphics>& graphics = window->graphics();
    if (!graphics || !GraphicsIsCompatible(window, graphics.get()))
        graphics = CreateGraphics(window, nullptr, true);
    return graphics;
}

std::shared_ptr<Graphics> graphicsForPort(DesktopWindow* window, Graphics* theGraphics)
{
    // Any other than the window's own is kept by the caller.
    if (theGraphics)
        return window && window->graphics().get() == theGraphics
                   ? window->graphics()
                   : std::shared_ptr<Graphics>(std::shared_ptr<Graphics>(), theGraphics);
    if (!window)
        return topFrame() ? topFrame()->graphics : nullptr;
    if (window->defersRedrawing())
        return std::make_shared<NotebookInvalidationGraphics>(window, upToDateGraphics(window));
    return upToDateGraphics(window);
}

Deque<DrawingPurpose>& purposes()
{
    static Deque<DrawingPurpose> stack(32);
    return stack;
}
DrawingPurpose purpose = DrawingPurpose::Screen;

bool keepsToWholePoints(DesktopWindow* window)
{
    using Engine = NotebookRenderingEngine;
    CellStyle const* global = GetGlobalCellStyle();
    if (window)
        return window->renderingEngine() == Engine::QuickDraw;
    return global &&
           GetCellStyleKeyword<Engine>(global, StyleOption::NotebookRenderingEngine) == Engine::QuickDraw;
}

}

Graphics* GetCurrentGraphics()
{
    GraphicsStackFrame* port = topFrame();
    return port ? port->graphics.get() : nullptr;
}

Graphics* GetWindowGraphics(DesktopWindow* window)
{
    return upToDateGraphics(window).get();
}

void PushGraphics(DesktopWindow* window, Graphics* theGraphics, DesktopWindow* coordinateWindow, bool clip)
{
    pushFrame(window, coordinateWindow ? coordinateWindow : window, graphicsForPort(window, theGraphics));
    if (clip && window && !theGraphics)
        PushClipRect(FromWindowArea(*window, window->contentBounds()), true);
}

void PopGraphics()
{
    GraphicsStackFrame* port = topFrame();
    if (!CheckThat(port != nullptr))
        return;
    while (port->clips > 0)
        PopClip();
    if (port->graphics)
        port->graphics->endDrawing();
    ports().pop();
}

void PushClipRect(Rect const& rect, bool intersect)
{
    GraphicsStackFrame* port = topFrame();
    if (!CheckThat(port && port->graphics))
        return;
    port->graphics->gsave();
    port->graphics->clipToRect(rect, intersect);
    ++port->clips;
}

void PopClip()
{
    GraphicsStackFrame* port = topFrame();
    if (!CheckThat(port && port->clips > 0))
        return;
    --port->clips;
    port->graphics->grestore();
}

DrawingPurpose GetDrawingPurpose()
{
    return purpose;
}

void PushDrawingPurpose(DrawingPurpose newPurpose)
{
    purposes().push(purpose);
    purpose = newPurpose;
}

void PopDrawingPurpose()
{
    purpose = purposes().pop();
}

std::unique_ptr<Graphics> CreateGraphics(DesktopWindow* window, DrawingSurface* surface, bool useStyle)
{
    if (!surface && window)
        surface = window->surface();
    if (!CheckThat(surface != nullptr))
        return std::make_unique<NullGraphics>(window);
    return std::make_unique<SurfaceGraphics>(window, *surface, !useStyle || keepsToWholePoints(window));
}

bool GraphicsIsCompatible(DesktopWindow* window, Graphics const* theGraphics)
{
    auto const* painting = dynamic_cast<SurfaceGraphics const*>(theGraphics);
    if (!painting || painting->keepsToWholePoints())
        return true;
    return !keepsToWholePoints(window);
}
