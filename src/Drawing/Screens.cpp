#include "Drawing/Screens.h"

#include "Platform/MacWindow.h"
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

QScreen* screenOf(NRect const& rect)
{
    return screenAt({(rect.left / 2 + rect.right / 2) / FixCoordsPerPoint,
                     (rect.top / 2 + rect.bottom / 2) / FixCoordsPerPoint});
}

NRect usableBounds(QScreen const* screen)
{
    return screen ? ToNRect(screen->availableGeometry()) : EmptyRect;
}

}

NRect GetMainScreenBounds(bool available, bool whole)
{
    QScreen const* screen = QGuiApplication::primaryScreen();
    if (!screen)
        return EmptyRect;
    return available && !whole ? usableBounds(screen) : ToNRect(screen->geometry());
}

NRect GetScreenBoundsForRect(NRect const& rect)
{
    return usableBounds(screenOf(rect));
}

NRect GetScreenBoundsForWindow(MacWindow* window)
{
    return window ? GetScreenBoundsForRect(window->frameBounds()) : GetMainScreenBounds(true);
}

NArray<ScreenInfo> EnumerateScreens()
{
    constexpr int mostScreens = 20;
    NArray<ScreenInfo> screens;
    for (QScreen const* screen : QGuiApplication::screens().mid(0, mostScreens))
        screens.add({usableBounds(screen), ToNRect(screen->geometry()), screen->depth(),
                     screen->logicalDotsPerInch()});
    return screens;
}

// As far up and left as it must, and never beyond the upper left corner, where the title bar is.
void KeepWindowOnScreen(MacWindow* window)
{
    const NRect screen = GetScreenBoundsForWindow(window);
    const NRect frame = window->frameBounds();
    const NRect content = window->globalContentBounds();
    const FixCoord left = std::max(std::min(frame.left, screen.right - frame.width()), screen.left);
    const FixCoord top = std::max(std::min(frame.top, screen.bottom - frame.height()), screen.top);
    if (left != frame.left || top != frame.top)
        window->moveTo({content.left + left - frame.left, content.top + top - frame.top});
}

void FitWindowOnScreen(MacWindow* window)
{
    const NRect place = window->globalContentBounds(), frame = window->frameBounds();
    const NRect screen = GetScreenBoundsForRect(place);
    const FixCoord width = screen.width() - (frame.width() - place.width());
    const FixCoord height = screen.height() - (frame.height() - place.height());
    if (place.width() > width || place.height() > height)
        window->sizeTo(std::min(place.width(), width), std::min(place.height(), height));
    KeepWindowOnScreen(window);
}
