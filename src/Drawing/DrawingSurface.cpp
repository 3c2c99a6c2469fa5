#include "Drawing/DrawingSurface.h"

#include <QImage>
#include <QPainter>
#include <utility>

DrawingSurface::DrawingSurface(QImage& image, double scale) : device_(&image), image_(&image), scale_(scale)
{}

DrawingSurface::DrawingSurface(QPaintDevice& page, double scale) : device_(&page), scale_(scale)
{}

DrawingSurface::~DrawingSurface() = default;

QPainter& DrawingSurface::painter()
{
    if (!painter_) {
        painter_ = std::make_unique<QPainter>(device_);
        painter_->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing |
                                 QPainter::SmoothPixmapTransform);
        painter_->scale(scale_, scale_);
    }
    return *painter_;
}

bool DrawingSurface::claim(const void* user)
{
    return std::exchange(user_, user) == user;
}

void DrawingSurface::flush()
{
    painter_.reset();
    user_ = nullptr;
}

void DrawingSurface::setScale(double scale)
{
    if (scale == scale_)
        return;
    flush();
    scale_ = scale;
}
