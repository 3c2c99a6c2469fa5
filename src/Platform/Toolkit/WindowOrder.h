// The windows from front to back. The program keeps the order itself, since a desktop need not tell it. For
// the sources of this folder only.
#pragma once

#include <vector>

class MacWindow;

namespace WindowOrder {

// Behind all others, until it is shown.
void add(MacWindow& window);
void remove(MacWindow& window);
// Whether the window still exists.
bool holds(const MacWindow* window);
// Floating windows stay in front of the others.
void bringToFront(MacWindow& window);
// Behind all without another one.
void sendBehind(MacWindow& window, const MacWindow* other);
std::vector<MacWindow*> all();
// The desktop can't put one window right behind another, so those in front are raised once more.
void raiseInFrontOf(MacWindow const& window);
// Window managers raise what is clicked above everything, and a message together with the document that it
// belongs to. For one of these that becomes active, is clicked or brought forward.
void keepPalettesAbove(MacWindow const& window);

}
