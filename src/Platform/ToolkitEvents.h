// The toolkit's events as the program's own, and back. For the sources of this folder only.
#pragma once

#include "Platform/MacEvent.h"

#include <memory>
#include <Qt>

class QEvent;
class QObject;
class QWindow;

std::uint16_t ToEventModifiers(Qt::KeyboardModifiers modifiers);
Qt::KeyboardModifiers ToKeyboardModifiers(std::uint16_t modifiers);

// Kind None for an event that the program does not know.
MacEvent ToMacEvent(QEvent const& event);

// Sends input the way that the desktop's own comes, to the window it belongs to.
void SendInput(MacEvent const& event);
