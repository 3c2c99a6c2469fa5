#include "Platform/Toolkit/WindowSurface.h"

#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "Foundation/Transform2D.h"
#include "Platform/MacView.h"
#include "Platform/MacWindow.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/ViewWidget.h"

#include <QPainter>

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

}

WindowSurface::WindowSurface(MacWindow& window, QWidget& root) : window_(window), root_(root)
{}

WindowSurface::~WindowSurface() = default;

DrawingSurface* WindowSurface::surface()
{
    const double density = root_.devicePixelRatioF();
    const QSize size = (QSizeF(root_.size()) * density).toSize().expandedTo({1, 1});
    const double scale = density * window_.magnification();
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

void WindowSurface::invalidate(QRegion const& area)
{
    invalid_ += area & root_.rect();
    updateViews(area);
}

void WindowSurface::validate(QRegion const& area)
{
    invalid_ -= area;
}

void WindowSurface::show(QRegion const& area)
{
    unshown_ += area & root_.rect();
    updateViews(area);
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

void WindowSurface::paint(MacView& view, QRegion const& area)
{
    QWidget& widget = *view.widget();
    const QPoint origin = widget.mapTo(&root_, QPoint());
    surface();
    drawInvalid(view, area.translated(origin) & invalid_);
    unshown_ -= area.translated(origin);

    QPainter painter(&widget);
    const double density = root_.devicePixelRatioF();
    for (QRect const& part : area) {
        const QRectF source(QPointF(part.topLeft() + origin) * density, QSizeF(part.size()) * density);
        painter.drawImage(QRectF(part), pixels_, source);
    }
}

void WindowSurface::drawInvalid(MacView& view, QRegion const& area)
{
    if (area.isEmpty())
        return;
    invalid_ -= area;
    NGraphics* const graphics = GetWindowGraphics(&window_);
    const PortScope port(&window_, graphics);
    const double magnification = window_.magnification();
    const QPointF origin = QPointF(view.widget()->mapTo(&root_, QPoint())) / magnification;
    const NRect dirty = ToNRect(area.boundingRect());
    Transform2D toView;
    toView.translate(origin.x(), origin.y());
    graphics->gsave();
    graphics->concatTransform(toView);
    NRect inView{FixCoord(dirty.left / magnification), FixCoord(dirty.top / magnification),
                 FixCoord(std::ceil(dirty.right / magnification)),
                 FixCoord(std::ceil(dirty.bottom / magnification))};
    const NPoint offset = ToNPoint(origin);
    OffsetNRect(inView, -offset.x, -offset.y);
    graphics->clipToRect(inView, true);
    view.draw(graphics, inView);
    graphics->grestore();
}
