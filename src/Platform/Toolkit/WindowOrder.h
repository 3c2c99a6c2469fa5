// The windows from front to back. The program keeps the order itself, since a desktop need not tell it. For
// the sources of this folder only.
#pragma once

#include <vector>

class DesktopWindow;

namespace WindowOrder {

// Behind all others, until it is shown.
void add(DesktopWindow& window);
void remove(DesktopWindow& window);
// Whether the window still exists.
bool holds(const DesktopWindow* window);
// Floating windows stay in front of the others.
void bringToFront(DesktopWindow& window);
// Behind all without another one.
void sendBehind(DesktopWindow& window, const DesktopWindow* other);
std::vector<DesktopWindow*> all();
// The desktop can't put one window right behind another, so those in front are raised once more.
void raiseInFrontOf(DesktopWindow const& window);
// Window managers raise what is clicked above everything, and a message together with the document that it
// belongs to. For one of these that becomes active, is clicked or brought forward.
void keepPalettesAbove(DesktopWindow const& window);

}
