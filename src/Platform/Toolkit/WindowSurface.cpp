#include "Platform/Toolkit/WindowSurface.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/Transform2D.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"
#include "Platform/WindowRef.h"

#include <cmath>
#include <limits>
#include <QPainter>
#include <utility>
#include <vector>

namespace {

// The views that the program draws, in the order in which they cover one another.
template <class Visit>
void forEachDrawnView(QWidget& widget, Visit const& visit)
{
    for (QObject* const child : widget.children()) {
        auto* const view = dynamic_cast<ViewWidget*>(child);
        if (!view || !view->isVisible())
            continue;
        visit(*view);
        forEachDrawnView(*view, visit);
    }
}

double areaOf(QRect const& rect)
{
    return double(rect.width()) * rect.height();
}

// A few rectangles around a region: small changes far apart are drawn without all between them.
std::vector<QRect> clustersOf(QRegion const& region)
{
    constexpr std::size_t MostClusters = 8;
    constexpr double NegligibleArea = 2048;
    std::vector<QRect> clusters(region.begin(), region.end());
    while (clusters.size() > 1) {
        std::size_t first = 0, second = 0;
        double leastWaste = std::numeric_limits<double>::max();
        for (std::size_t i = 1; i < clusters.size(); ++i)
            for (std::size_t j = 0; j < i; ++j) {
                const double waste =
                    areaOf(clusters[i] | clusters[j]) - areaOf(clusters[i]) - areaOf(clusters[j]);
                if (waste < leastWaste) {
                    leastWaste = waste;
                    first = j;
                    second = i;
                }
            }
        if (clusters.size() <= MostClusters && leastWaste > NegligibleArea)
            break;
        clusters[first] |= clusters[second];
        clusters.erase(clusters.begin() + std::ptrdiff_t(second));
    }
    return clusters;
}

// A region's cost grows with its rectangles, so many become few. Answers whether that happened.
bool addArea(QRegion& region, QRegion const& area)
{
    constexpr int MostRects = 48;
    region += area;
    if (region.rectCount() <= MostRects)
        return false;
    QRegion merged;
    for (QRect const& cluster : clustersOf(region))
        merged += cluster;
    region = merged;
    return true;
}

}

WindowSurface::WindowSurface(DesktopWindow& window, QWidget& root) : window_(window), root_(root)
{}

WindowSurface::~WindowSurface() = default;

DrawingSurface* WindowSurface::surface()
{
    const double density = root_.devicePixelRatioF();
    const QSize size = (QSizeF(root_.size()) * density).toSize().expandedTo({1, 1});
    const double scale = density * window_.magnification();
    // The pixels of another density are of no use.
    if (std::exchange(density_, density) != density && surface_) {
        surface_->flush();
        pixels_ = QImage();
        unshown_ = QRegion();
        invalidate(root_.rect());
    }
    if (!surface_ || pixels_.size() != size) {
        if (surface_)
            surface_->flush();
        const QRect kept(QPoint(), (QSizeF(pixels_.size()) / density).toSize());
        QImage resized(size, QImage::Format_ARGB32_Premultiplied);
        resized.fill(Qt::white);
        if (!pixels_.isNull()) {
            QPainter painter(&resized);
            painter.setCompositionMode(QPainter::CompositionMode_Source);
            painter.drawImage(0, 0, pixels_);
        }
        pixels_ = std::move(resized);
        invalid_ += QRegion(root_.rect()) - kept;
        if (!surface_)
            surface_ = std::make_unique<DrawingSurface>(pixels_, scale);
    }
    surface_->setScale(scale);
    return surface_.get();
}

// On a screen that is scaled by quarters a row of pixels begins with each fourth point.
static QRegion onWholePixels(QRegion const& area)
{
    constexpr int step = 4;
    const auto down = [](int place) { return place - ((place % step) + step) % step; };
    QRegion grown;
    for (QRect const& rect : area) {
        const QPoint corner(down(rect.left()), down(rect.top()));
        const QPoint end(down(rect.right() + step), down(rect.bottom() + step));
        grown += QRect(corner, QSize(end.x() - corner.x(), end.y() - corner.y()));
    }
    return grown;
}

void WindowSurface::invalidate(QRegion const& changed)
{
    const QRegion area = dividesPixels() ? onWholePixels(changed) : changed;
    updateViews(addArea(invalid_, area & root_.rect()) ? invalid_ : area);
}

void WindowSurface::show(QRegion const& area)
{
    updateViews(addArea(unshown_, area & root_.rect()) ? unshown_ : area);
}

void WindowSurface::updateViews(QRegion const& area)
{
    forEachDrawnView(root_,
                     [&](ViewWidget& view) { view.update(area.translated(-view.mapTo(&root_, QPoint()))); });
}

void WindowSurface::drawNow()
{
    const QRegion area = invalid_ + unshown_;
    if (area.isEmpty())
        return;
    forEachDrawnView(root_, [&](ViewWidget& view) {
        const QRegion part = area.translated(-view.mapTo(&root_, QPoint())) & view.rect();
        if (!part.isEmpty())
            view.repaint(part);
    });
}

void WindowSurface::paint(DesktopView& view, QRegion const& area)
{
    QWidget& widget = *view.widget();
    const QPoint origin = widget.mapTo(&root_, QPoint());
    if (PollScope::isActive()) {
        drawLater(area.translated(origin));
    } else {
        surface();
        drawInvalid(view, area.translated(origin) & invalid_);
        unshown_ -= area.translated(origin);
    }
    QPainter painter(&widget);
    const double density = pixels_.isNull() ? 1 : density_;
    for (QRect const& part : area) {
        const QRectF source(QPointF(part.topLeft() + origin) * density, QSizeF(part.size()) * density);
        painter.drawImage(QRectF(part), pixels_, source);
    }
}

// Somebody looks at waiting input in the midst of a walk through the document, and nothing may be drawn now.
void WindowSurface::drawLater(QRegion const& area)
{
    GetMainLoop()->call([window = WindowRef(&window_), area] {
        if (window)
            window->windowSurface().updateViews(area);
    });
}

void WindowSurface::drawInvalid(DesktopView& view, QRegion const& area)
{
    if (area.isEmpty())
        return;
    invalid_ -= area;
    const GraphicsScope port(&window_, GetWindowGraphics(&window_));
    const DrawingPurposeScope purpose(DrawingPurpose::Screen); // whatever is being printed meanwhile
    for (QRect const& cluster : clustersOf(area))
        drawRect(view, cluster);
}

void WindowSurface::drawRect(DesktopView& view, QRect const& area)
{
    // The view may have gone while another part of it was drawn.
    if (!view.widget())
        return;
    Graphics& graphics = *GetCurrentGraphics();
    const double magnification = window_.magnification();
    const QPointF origin = QPointF(view.widget()->mapTo(&root_, QPoint())) / magnification;
    const Rect dirty = ToRect(area);
    Transform2D toView;
    toView.translate(origin.x(), origin.y());
    graphics.gsave();
    graphics.concatTransform(toView);
    Rect inView{FixCoord(dirty.left / magnification), FixCoord(dirty.top / magnification),
                FixCoord(std::ceil(dirty.right / magnification)),
                FixCoord(std::ceil(dirty.bottom / magnification))};
    const Point offset = ToPoint(origin);
    OffsetRect(inView, -offset.x, -offset.y);
    graphics.clipToRect(inView, true);
    // Pixels that the edge divides get their whole ground again, not half of it over what was there.
    if (dividesPixels()) {
        inView.right += FixCoordsPerPoint;
        inView.bottom += FixCoordsPerPoint;
    }
    view.draw(graphics, inView);
    graphics.grestore();
}
