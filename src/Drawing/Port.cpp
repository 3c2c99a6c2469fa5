#include "Drawing/Port.h"

#include "Containers/NDeque.h"
#include "Drawing/BackEnds/NotebookInvalidationGraphics.h"
#include "Drawing/BackEnds/QuartzGraphics.h"
#include "Drawing/WindowArea.h"
#include "Foundation/Assertions.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <cmath>

PortStackFrame::PortStackFrame(MacWindow* window, MacWindow* portWindow,
                               std::shared_ptr<NGraphics> theGraphics)
    : window(window), portWindow(portWindow), graphics(std::move(theGraphics))
{}

PortStackFrame::~PortStackFrame() = default;

namespace {

using PortStack = NDeque<PortStackFrame*, RefCountingCB<PortStackFrame*>>;

PortStack& ports()
{
    static PortStack stack(256);
    return stack;
}

PortStackFrame* topPort()
{
    return ports().isEmpty() ? nullptr : ports().peek();
}

void pushFrame(MacWindow* window, MacWindow* portWindow, std::shared_ptr<NGraphics> theGraphics)
{
    const auto frame = FERef<PortStackFrame>::make(window, portWindow, std::move(theGraphics));
    if (frame->graphics)
        frame->graphics->beginDrawing();
    ports().push(frame.get());
}

std::shared_ptr<NGraphics> const& upToDateGraphics(MacWindow* window)
{
    std::shared_ptr<NGraphics>& graphics = window->graphics();
    if (!graphics || !GraphicsIsCompatible(window, graphics.get()))
        graphics = CreateGraphics(window, nullptr, true);
    return graphics;
}

std::shared_ptr<NGraphics> graphicsForPort(MacWindow* window, NGraphics* theGraphics)
{
    // Any other than the window's own is kept by the caller.
    if (theGraphics)
        return window && window->graphics().get() == theGraphics
                   ? window->graphics()
                   : std::shared_ptr<NGraphics>(std::shared_ptr<NGraphics>(), theGraphics);
    if (!window)
        return topPort() ? topPort()->graphics : nullptr;
    if (window->defersRedrawing())
        return std::make_shared<NotebookInvalidationGraphics>(window, upToDateGraphics(window));
    return upToDateGraphics(window);
}

NDeque<DrawingPurpose>& purposes()
{
    static NDeque<DrawingPurpose> stack(32);
    return stack;
}
DrawingPurpose purpose = DrawingPurpose::Screen;

bool keepsToWholePoints(MacWindow* window)
{
    constexpr int quickDrawEngine = 5;
    sCellStyle const* global = GetGlobalCellStyle();
    if (window)
        return window->renderingEngine() == quickDrawEngine;
    return global && GetCellStyleInt(global, CellStyleCommand::NotebookRenderingEngine) == quickDrawEngine;
}

}

NGraphics* GetCurrentGraphics()
{
    PortStackFrame* port = topPort();
    return port ? port->graphics.get() : nullptr;
}

NGraphics* GetWindowGraphics(MacWindow* window)
{
    return upToDateGraphics(window).get();
}

void PushPort(MacWindow* window, NGraphics* theGraphics, MacWindow* portWindow, bool clip)
{
    pushFrame(window, portWindow ? portWindow : window, graphicsForPort(window, theGraphics));
    if (clip && window && !theGraphics)
        PushClipRect(FromWindowArea(*window, window->contentBounds()), true);
}

void PopPort()
{
    PortStackFrame* port = topPort();
    if (!FEAssert(port != nullptr))
        return;
    while (port->clips > 0)
        PopClip();
    if (port->graphics)
        port->graphics->endDrawing();
    ports().pop();
}

void PushClipRect(NRect const& rect, bool intersect)
{
    PortStackFrame* port = topPort();
    if (!FEAssert(port && port->graphics))
        return;
    port->graphics->gsave();
    port->graphics->clipToRect(rect, intersect);
    ++port->clips;
}

void PopClip()
{
    PortStackFrame* port = topPort();
    if (!FEAssert(port && port->clips > 0))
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

std::unique_ptr<NGraphics> CreateGraphics(MacWindow* window, DrawingSurface* surface, bool useStyle)
{
    if (!surface && window)
        surface = window->surface();
    if (!FEAssert(surface != nullptr))
        return std::make_unique<NullGraphics>(window);
    return std::make_unique<QuartzGraphics>(window, *surface, !useStyle || keepsToWholePoints(window));
}

bool GraphicsIsCompatible(MacWindow* window, NGraphics const* theGraphics)
{
    auto const* painting = dynamic_cast<QuartzGraphics const*>(theGraphics);
    if (!painting || painting->keepsToWholePoints())
        return true;
    return !keepsToWholePoints(window);
}
