#include "Platform/WindowRef.h"

#include "Platform/DesktopWindow.h"

WindowRef::WindowRef(DesktopWindow* window)
    : window_(window ? window->reference() : std::weak_ptr<DesktopWindow>())
{}
