#include "Platform/Toolkit/WindowOrder.h"

#include "Platform/MacWindow.h"

#include <algorithm>
#include <QWidget>

namespace {

std::vector<MacWindow*> windows;

bool isFloating(const MacWindow* window)
{
    return window->windowClass() == WindowClass::Floating;
}

bool isFound(const MacWindow* window)
{
    return window->windowClass() != WindowClass::SystemMenu;
}

template <class Test>
MacWindow* firstFrom(std::vector<MacWindow*>::iterator begin, Test test)
{
    const auto found = std::find_if(begin, windows.end(),
                                    [&](MacWindow* window) { return isFound(window) && test(window); });
    return found == windows.end() ? nullptr : *found;
}

}

void WindowOrder::add(MacWindow& window)
{
    windows.push_back(&window);
}

void WindowOrder::remove(MacWindow& window)
{
    std::erase(windows, &window);
}

bool WindowOrder::holds(const MacWindow* window)
{
    return std::ranges::find(windows, window) != windows.end();
}

void WindowOrder::bringToFront(MacWindow& window)
{
    remove(window);
    const auto front = isFloating(&window) ? windows.begin() : std::ranges::find_if_not(windows, isFloating);
    windows.insert(front, &window);
}

void WindowOrder::sendBehind(MacWindow& window, const MacWindow* other)
{
    remove(window);
    const auto place = std::ranges::find(windows, other);
    windows.insert(place == windows.end() ? place : place + 1, &window);
}

std::vector<MacWindow*> WindowOrder::all()
{
    return windows;
}

void WindowOrder::raiseInFrontOf(MacWindow const& window)
{
    std::vector<MacWindow*> front(windows.begin(), std::ranges::find(windows, &window));
    std::ranges::reverse(front);
    for (MacWindow* const raised : front)
        if (raised->isVisible())
            raised->toolkitWidget()->raise();
}

void WindowOrder::keepPalettesAbove(MacWindow const& window)
{
    const bool isMessage =
        !isFloating(&window) && window.toolkitWidget()->testAttribute(Qt::WA_ShowWithoutActivating);
    if (isMessage || window.windowClass() == WindowClass::Document)
        raiseInFrontOf(window);
}

MacWindow* GetFrontMacWindow()
{
    return firstFrom(windows.begin(), [](MacWindow* window) { return window->isVisible(); });
}

MacWindow* GetFrontNonFloatingWindow()
{
    return firstFrom(windows.begin(),
                     [](MacWindow* window) { return window->isVisible() && !isFloating(window); });
}

MacWindow* GetFirstWindowInList()
{
    return firstFrom(windows.begin(), [](MacWindow*) { return true; });
}

MacWindow* GetWindowAfter(const MacWindow* window)
{
    const auto found = std::ranges::find(windows, window);
    return found == windows.end() ? nullptr : firstFrom(found + 1, [](MacWindow*) { return true; });
}

MacWindow* GetFocusMacWindow()
{
    // One that has just been hidden keeps the system's focus until another one gets it.
    MacWindow* const active = firstFrom(
        windows.begin(), [](MacWindow* window) { return window->isVisible() && window->isActive(); });
    const bool standsForParent =
        active && active->parentWindow() &&
        (active->windowClass() == WindowClass::Sheet || active->windowClass() == WindowClass::Drawer);
    return standsForParent ? active->parentWindow() : active;
}
