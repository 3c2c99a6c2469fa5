// The toolkit's events as the program's own, and back. For the sources of this folder only.
#pragma once

#include "Platform/DesktopEvent.h"

#include <memory>
#include <Qt>

class QEvent;
class QMouseEvent;
class QObject;
class QWindow;

std::uint16_t ToEventModifiers(Qt::KeyboardModifiers modifiers);
// As far as the events so far tell.
std::uint16_t ModifiersHeld();
Qt::KeyboardModifiers ToKeyboardModifiers(std::uint16_t modifiers);

// Tells of a press or release on its way to a window, so that its event knows which of a row of clicks it is.
void CountClick(QMouseEvent const& event);

// Kind None for an event that the program does not know.
DesktopEvent ToDesktopEvent(QEvent const& event);

// Sends input the way that the desktop's own comes, to the window it belongs to.
void SendInput(DesktopEvent const& event);
