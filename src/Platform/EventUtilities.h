// The mouse, the keyboard and waiting input, for code that tracks or looks ahead. Input that a script
// simulates counts like real input.
#pragma once

#include "Foundation/Geometry.h"
#include "Platform/DesktopEvent.h"

#include <functional>

class Transform2D;

// Fills the record from the mouse and the keyboard as they are now.
void FillEventFromInput(DesktopEvent& event);

// Bit n - 1 is button n.
int GetHeldMouseButtons(int mask);
bool IsMouseButtonHeld();

// In the view's coordinates, or the desktop's without one, divided by the magnification and mapped back
// through the transform.
Point GetMousePosition(const DesktopView* view, double magnification = 1);
Point GetEventPosition(const DesktopView* view, double magnification, const DesktopEvent* event,
                       const Transform2D* transform = nullptr);

// The modifier keys held now.
std::uint16_t GetCurrentModifiers();
// Of the event, or held now without one.
bool IsShiftKeyHeld(const DesktopEvent* event = nullptr);
bool IsAltKeyHeld(const DesktopEvent* event = nullptr);

// Whether the last that the user did was to write, and no command.
bool IsUserWriting();

// Looks at input that waits, without taking any.
bool FindQueuedEvent(std::function<bool(DesktopEvent const&)> const& isWanted);
// While a press of the mouse is on, keys wait for its end. True where Escape does, which is taken.
[[nodiscard]] bool TakeQueuedEscape();
// Drops waiting keys up to the first press of the mouse.
void DiscardQueuedKeys();
// The key, or a press of the progress window's button.
bool IsInterruptPending();
// What has stopped one thing is not to stop another.
void DiscardInterrupts();

bool IsProgramInBackground();

// Whatever an input method still composes is given up: it has been written as it was.
void ResetInputMethod(std::u16string_view written);

// The desktop's sound for what can't be done.
void Beep();
