// A press of the mouse, from the click to the release. Whoever handles a click makes one and gives it to the
// view; the program goes on meanwhile.
#pragma once

#include <memory>

class DesktopEvent;
class DesktopView;

class MousePress
{
public:
    virtual ~MousePress() = default;

    // The mouse has moved. It comes also while the mouse rests, twenty times a second, so that a text can
    // scroll; movements that wait come as one.
    virtual void dragTo(DesktopEvent const& event) = 0;
    // The button was released there.
    virtual void end(DesktopEvent const& event) = 0;
    // The view has gone, or another press has begun; `end` does not follow.
    virtual void cancel() = 0;
};

// In the handler of the view's MouseDown. The view gets no movements and no release of this press, and keys
// wait until it is over.
void BeginMousePress(DesktopView* view, std::unique_ptr<MousePress> press);
void CancelMousePress();

// Hears of a press before whoever has it.
class PressListener
{
public:
    virtual ~PressListener() = default;
    // True keeps the movement from the press.
    virtual bool dragTo(DesktopEvent const& event) = 0;
    virtual void end(DesktopEvent const& event) = 0;
};
// In the handler of a MouseDown, before somebody begins its press.
void ListenToMousePress(std::unique_ptr<PressListener> listener);
// When the handler is done: where nobody has begun one, the listener follows the mouse alone. Null for a view
// that has gone.
void BeginPressOfListener(DesktopView* view);

// Nothing follows the mouse, no cursor changes and no tooltip opens, while a press is on.
bool IsMousePressed();
