#include "Drawing/Screens.h"

#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <QCursor>
#include <QGuiApplication>
#include <QScreen>

namespace {

QScreen* screenAt(QPoint const& point)
{
    QScreen* screen = QGuiApplication::screenAt(point);
    return screen ? screen : QGuiApplication::primaryScreen();
}

QScreen* screenOf(Rect const& rect)
{
    return screenAt({(rect.left / 2 + rect.right / 2) / FixCoordsPerPoint,
                     (rect.top / 2 + rect.bottom / 2) / FixCoordsPerPoint});
}

Rect usableBounds(QScreen const* screen)
{
    return screen ? ToRect(screen->availableGeometry()) : EmptyRect;
}

}

Rect GetWholeMainScreen()
{
    QScreen const* const screen = QGuiApplication::primaryScreen();
    return screen ? ToRect(screen->geometry()) : EmptyRect;
}

Rect GetMainScreenBounds()
{
    return usableBounds(QGuiApplication::primaryScreen());
}

Rect GetScreenBoundsForRect(Rect const& rect)
{
    return usableBounds(screenOf(rect));
}

Rect GetScreenBoundsForWindow(DesktopWindow* window)
{
    return window ? GetScreenBoundsForRect(window->frameBounds()) : GetMainScreenBounds();
}

Array<ScreenInfo> EnumerateScreens()
{
    constexpr int mostScreens = 20;
    Array<ScreenInfo> screens;
    for (QScreen const* screen : QGuiApplication::screens().mid(0, mostScreens))
        screens.add({usableBounds(screen), ToRect(screen->geometry()), screen->depth(),
                     screen->logicalDotsPerInch()});
    return screens;
}

// As far up and left as it must, and never beyond the upper left corner, where the title bar is.
void KeepWindowOnScreen(DesktopWindow* window)
{
    const Rect screen = GetScreenBoundsForWindow(window);
    const Rect frame = window->frameBounds();
    const Rect content = window->globalContentBounds();
    const FixCoord left = std::max(std::min(frame.left, screen.right - frame.width()), screen.left);
    const FixCoord top = std::max(std::min(frame.top, screen.bottom - frame.height()), screen.top);
    if (left != frame.left || top != frame.top)
        window->moveTo({content.left + left - frame.left, content.top + top - frame.top});
}

void FitWindowOnScreen(DesktopWindow* window)
{
    const Rect place = window->globalContentBounds(), frame = window->frameBounds();
    const Rect screen = GetScreenBoundsForRect(place);
    const FixCoord width = screen.width() - (frame.width() - place.width());
    const FixCoord height = screen.height() - (frame.height() - place.height());
    if (place.width() > width || place.height() > height)
        window->sizeTo(std::min(place.width(), width), std::min(place.height(), height));
    KeepWindowOnScreen(window);
}
