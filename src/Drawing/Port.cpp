#include "Drawing/Port.h"

#include "Containers/NDeque.h"
#include "Drawing/BackEnds/NotebookInvalidationGraphics.h"
#include "Drawing/BackEnds/QuartzGraphics.h"
#include "Drawing/WindowArea.h"
#include "Foundation/Assertions.h"
#include "Options/GlobalStyles.h"

class PortStackFrame final : public FERefCountedObject
{
public:
    NGraphics* graphics = nullptr;
    std::unique_ptr<NGraphics> owned;
    MacWindow* window = nullptr;
    MacWindow* portWindow = nullptr;
    int clips = 0;
};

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

void pushFrame(FERef<PortStackFrame> frame)
{
    if (frame->graphics)
        frame->graphics->beginDrawing();
    ports().push(frame.get());
}

int flushesForbidden = 0;

NDeque<DrawingPurpose>& purposes()
{
    static NDeque<DrawingPurpose> stack(32);
    return stack;
}
DrawingPurpose purpose = DrawingPurpose::Screen;

double drawingMagnification = 1;
PrinterResolution printerScale;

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
    return port ? port->graphics : nullptr;
}

MacWindow* GetPortWindow()
{
    PortStackFrame* port = topPort();
    return port ? port->portWindow : nullptr;
}

NGraphics* GetWindowGraphics(MacWindow* window)
{
    std::unique_ptr<NGraphics>& graphics = window->graphics();
    if (!graphics || !GraphicsIsCompatible(window, graphics.get()))
        graphics = CreateGraphics(window, nullptr, true);
    return graphics.get();
}

FERef<PortStackFrame> GetCurrentPortFrame()
{
    return FERef<PortStackFrame>(topPort());
}

void PushPort(MacWindow* window, NGraphics* theGraphics, MacWindow* portWindow, bool clip)
{
    FERef<PortStackFrame> frame = FERef<PortStackFrame>::make();
    frame->window = window;
    frame->portWindow = portWindow ? portWindow : window;
    const bool isOnScreen = !theGraphics && window;
    if (theGraphics) {
        frame->graphics = theGraphics;
    } else if (!window) {
        frame->graphics = GetCurrentGraphics();
    } else if (window->defersRedrawing()) {
        frame->owned = std::make_unique<NotebookInvalidationGraphics>(window, GetWindowGraphics(window));
        frame->graphics = frame->owned.get();
    } else {
        frame->graphics = GetWindowGraphics(window);
    }
    pushFrame(std::move(frame));
    if (clip && isOnScreen)
        PushClipRect(FromWindowArea(*window, window->contentBounds()), true);
}

void PushPortForWindow(PortStackFrame* frame)
{
    if (FEAssert(frame != nullptr))
        pushFrame(FERef<PortStackFrame>(frame));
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

void SetScreenFlushAllowed(bool allowed)
{
    flushesForbidden += allowed ? -1 : 1;
    if (!FEAssert(flushesForbidden >= 0))
        flushesForbidden = 0;
}

void FlushScreenGraphicsIfAllowed(MacWindow* window)
{
    if (flushesForbidden > 0)
        return;
    if (NGraphics* graphics = window ? window->graphics().get() : GetCurrentGraphics())
        graphics->flush();
}

DrawingPurpose GetDrawingPurpose()
{
    return purpose;
}

void SetCurrentGraphics(DrawingPurpose newPurpose)
{
    purpose = newPurpose;
}

void PushCurrentGraphics(DrawingPurpose newPurpose)
{
    purposes().push(purpose);
    purpose = newPurpose;
}

void PopCurrentGraphics()
{
    purpose = purposes().pop();
}

double GetDrawingMagnification()
{
    return drawingMagnification;
}

void SetDrawingMagnification(double magnification)
{
    drawingMagnification = magnification;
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

void SetPrinterScale(double horizontalDpi, double verticalDpi)
{
    printerScale = {horizontalDpi / 72, verticalDpi / 72};
}

PrinterResolution GetPrinterScale()
{
    return printerScale;
}

NRect DeviceRectToPoints(int left, int right, int top, int bottom)
{
    return {FixCoord(left / printerScale.horizontal), FixCoord(top / printerScale.vertical),
            FixCoord(right / printerScale.horizontal), FixCoord(bottom / printerScale.vertical)};
}

NRect ScalePrintRect(NRect const& rect)
{
    return {FixCoord(rect.left * printerScale.horizontal), FixCoord(rect.top * printerScale.vertical),
            FixCoord(rect.right * printerScale.horizontal), FixCoord(rect.bottom * printerScale.vertical)};
}
