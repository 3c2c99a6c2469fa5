// The pixels of a window. What is invalid is drawn into them by the views; showing them costs a copy, so text
// is never painted twice. For the sources of this folder only.
#pragma once

#include <memory>
#include <QImage>
#include <QRegion>

class DrawingSurface;
class DesktopView;
class DesktopWindow;
class Graphics;
class QWidget;

class WindowSurface
{
public:
    WindowSurface(DesktopWindow& window, QWidget& root);
    ~WindowSurface();

    // As large and dense as the window is now; what is new is invalid.
    DrawingSurface* surface();
    std::shared_ptr<Graphics>& graphics() { return graphics_; }

    // Whole points of the root view.
    void invalidate(QRegion const& area);
    QRect invalidBounds() const { return invalid_.boundingRect(); }
    // Has the desktop paint the area from the pixels.
    void show(QRegion const& area);
    void drawNow();

    // Draws what is invalid of the view's area, then shows the area.
    void paint(DesktopView& view, QRegion const& area);

private:
    void drawInvalid(DesktopView& view, QRegion const& area);
    void drawRect(DesktopView& view, QRect const& area);
    void updateViews(QRegion const& area);
    void drawLater(QRegion const& area);
    // On screens that are scaled by quarters some points end within a pixel.
    bool dividesPixels() const { return density_ != int(density_); }

    DesktopWindow& window_;
    QWidget& root_;
    QImage pixels_;
    double density_ = 0;
    std::unique_ptr<DrawingSurface> surface_;
    std::shared_ptr<Graphics> graphics_;
    QRegion invalid_;
    QRegion unshown_;
};
