// The menu bar and the toolbar of a window, above its content. For the sources of this folder only.
#pragma once

#include "Platform/Menus/DesktopMenu.h"
#include "Platform/Menus/DesktopToolbar.h"

#include <QPointer>
#include <span>
#include <vector>

class MenuRows;
class QWidget;

class WindowChrome
{
public:
    explicit WindowChrome(QWidget& window) : window_(window) {}
    ~WindowChrome();
    WindowChrome(WindowChrome const&) = delete;
    WindowChrome& operator=(WindowChrome const&) = delete;

    void setMenus(std::span<const CountedRef<DesktopMenu>> menus);
    // They come when the mouse touches the top of the window, or by their keys.
    void setMenusBehindContent(bool isBehind);
    void setToolbar(DesktopWindow* window, CountedRef<DesktopToolbar> toolbar);
    DesktopToolbar* toolbar() const { return toolbar_.get(); }
    void showToolbar(bool shown);
    bool isToolbarShown() const;

    // Of a window of this width.
    int height(int width) const;
    void layOut(int width);

private:
    int menuHeight(int width) const;

    QWidget& window_;
    std::vector<CountedRef<DesktopMenu>> menus_;
    QPointer<MenuRows> menuBar_;
    CountedRef<DesktopToolbar> toolbar_;
};
