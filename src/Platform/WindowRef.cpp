#include "Platform/WindowRef.h"

#include "Platform/MacWindow.h"

WindowRef::WindowRef(MacWindow* window) : window_(window ? window->reference() : std::weak_ptr<MacWindow>())
{}
