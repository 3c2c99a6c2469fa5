#include "Platform/Toolkit/WindowOrder.h"

#include "Platform/DesktopWindow.h"

#include <algorithm>
#include <QWidget>

namespace {

std::vector<DesktopWindow*> windows;

bool isFloating(const DesktopWindow* window)
{
    return window->windowClass() == WindowClass::Floating;
}

template <class Test>
DesktopWindow* firstFrom(std::vector<DesktopWindow*>::iterator begin, Test test)
{
    const auto found = std::find_if(begin, windows.end(), test);
    return found == windows.end() ? nullptr : *found;
}

}

void WindowOrder::add(DesktopWindow& window)
{
    windows.push_back(&window);
}

void WindowOrder::remove(DesktopWindow& window)
{
    std::erase(windows, &window);
}

bool WindowOrder::holds(const DesktopWindow* window)
{
    return std::ranges::find(windows, window) != windows.end();
}

void WindowOrder::bringToFront(DesktopWindow& window)
{
    remove(window);
    const auto front = isFloating(&window) ? windows.begin() : std::ranges::find_if_not(windows, isFloating);
    windows.insert(front, &window);
}

void WindowOrder::sendBehind(DesktopWindow& window, const DesktopWindow* other)
{
    remove(window);
    const auto place = std::ranges::find(windows, other);
    windows.insert(place == windows.end() ? place : place + 1, &window);
}

std::vector<DesktopWindow*> WindowOrder::all()
{
    return windows;
}

void WindowOrder::raiseInFrontOf(DesktopWindow const& window)
{
    std::vector<DesktopWindow*> front(windows.begin(), std::ranges::find(windows, &window));
    std::ranges::reverse(front);
    for (DesktopWindow* const raised : front)
        if (raised->isVisible())
            raised->toolkitWidget()->raise();
}

void WindowOrder::keepPalettesAbove(DesktopWindow const& window)
{
    const bool isMessage =
        !isFloating(&window) && window.toolkitWidget()->testAttribute(Qt::WA_ShowWithoutActivating);
    if (isMessage || window.windowClass() == WindowClass::Document)
        raiseInFrontOf(window);
}

DesktopWindow* GetFrontWindow()
{
    return firstFrom(windows.begin(), [](DesktopWindow* window) { return window->isVisible(); });
}

DesktopWindow* GetFrontNonFloatingWindow()
{
    return firstFrom(windows.begin(),
                     [](DesktopWindow* window) { return window->isVisible() && !isFloating(window); });
}

DesktopWindow* GetFirstWindowInList()
{
    return windows.empty() ? nullptr : windows.front();
}

DesktopWindow* GetWindowAfter(const DesktopWindow* window)
{
    const auto found = std::ranges::find(windows, window);
    return found == windows.end() || found + 1 == windows.end() ? nullptr : found[1];
}

DesktopWindow* GetFocusWindow()
{
    // One that has just been hidden keeps the system's focus until another one gets it.
    DesktopWindow* const active = firstFrom(
        windows.begin(), [](DesktopWindow* window) { return window->isVisible() && window->isActive(); });
    const bool standsForParent =
        active && active->parentWindow() &&
        (active->windowClass() == WindowClass::Sheet || active->windowClass() == WindowClass::Drawer);
    return standsForParent ? active->parentWindow() : active;
}
