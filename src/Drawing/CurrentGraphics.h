// Which object the drawing calls draw on, what the drawing is for, and how drawing objects are made.
#pragma once

#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"

#include <memory>

class DrawingSurface;
class DesktopWindow;
class Graphics;

// A port that was pushed, with what it needs for as long as somebody keeps it: windows may close, and get new
// drawing objects, while drawing goes on.
class GraphicsStackFrame final : public CountedObject
{
public:
    GraphicsStackFrame(DesktopWindow* window, DesktopWindow* coordinateWindow,
                       std::shared_ptr<Graphics> theGraphics);
    ~GraphicsStackFrame() override;

    const CountedRef<DesktopWindow> window;
    const CountedRef<DesktopWindow> coordinateWindow;
    const std::shared_ptr<Graphics> graphics;
    int clips = 0; // that are open
};

// The current drawing object: the top port's; null when there is none.
Graphics* GetCurrentGraphics();
// The window's own, made anew when its rendering engine has changed; it draws even while redrawing is
// deferred.
Graphics* GetWindowGraphics(DesktopWindow* window);

// Makes a drawing object current: the one given, which the caller keeps, else the window's own; without
// either the one that was current stays. The port window is the one whose coordinates and notebook count when
// the drawing goes elsewhere. With `clip` nothing is drawn outside the window's content. While a window
// defers its redrawing, what would be drawn is invalidated instead.
void PushGraphics(DesktopWindow* window, Graphics* theGraphics = nullptr,
                  DesktopWindow* coordinateWindow = nullptr, bool clip = false);
// Undoes the clips that the port left open and returns to the one before.
void PopGraphics();

// Saves the port's drawing state and clips; true narrows the clip, false replaces it.
void PushClipRect(Rect const& rect, bool intersect);
void PopClip();

// What is drawn for the length of a block.
class GraphicsScope
{
public:
    explicit GraphicsScope(DesktopWindow* window, Graphics* theGraphics = nullptr,
                           DesktopWindow* coordinateWindow = nullptr, bool clip = false)
    {
        PushGraphics(window, theGraphics, coordinateWindow, clip);
    }
    explicit GraphicsScope(Graphics& theGraphics) { PushGraphics(nullptr, &theGraphics); }
    ~GraphicsScope() { PopGraphics(); }
    GraphicsScope(GraphicsScope const&) = delete;
    GraphicsScope& operator=(GraphicsScope const&) = delete;
};

// What the drawing in progress is for.
enum class DrawingPurpose : uint8_t
{
    Screen,
    PrintMeasuring,
    PrintedPage,
    CellPostScript,
    DocumentPostScript,
    CellPDF,
    DocumentPDF,
    PrintedText
};

DrawingPurpose GetDrawingPurpose();
void PushDrawingPurpose(DrawingPurpose purpose);
void PopDrawingPurpose();
// For the length of a block.
class DrawingPurposeScope
{
public:
    explicit DrawingPurposeScope(DrawingPurpose purpose) { PushDrawingPurpose(purpose); }
    ~DrawingPurposeScope() { PopDrawingPurpose(); }
    DrawingPurposeScope(DrawingPurposeScope const&) = delete;
    DrawingPurposeScope& operator=(DrawingPurposeScope const&) = delete;
};

// A drawing object on a surface, the window's own when none is given. With `useStyle` the window's rendering
// engine decides whether text and lines keep to whole points.
std::unique_ptr<Graphics> CreateGraphics(DesktopWindow* window, DrawingSurface* surface, bool useStyle);
// Whether a drawing object that was kept still suits the window's rendering engine.
bool GraphicsIsCompatible(DesktopWindow* window, Graphics const* theGraphics);
