// What a back end paints on: the pixels of a window or a bitmap, or a printed page.
#pragma once

#include "Foundation/CountedObject.h"

#include <memory>

class QImage;
class QPaintDevice;
class QPainter;

class DrawingSurface : public PooledObject
{
public:
    // The pixels and the page stay their owner's. The scale is that of the drawing to the device: the
    // screen's pixel density times the notebook's magnification. It stands outside the graphics state, so
    // that no transform loses it.
    explicit DrawingSurface(QImage& image, double scale = 1);
    explicit DrawingSurface(QPaintDevice& page, double scale = 1);
    ~DrawingSurface() override;

    // The one painter. It opens with the first call, with antialiasing and the surface's scale, and stays
    // open until the flush.
    QPainter& painter();
    // Whether the painter is as this user left it: still open, and used by nobody else since.
    bool claim(const void* user);
    void flush();

    // Null for a page.
    QImage* image() const { return image_; }
    double scale() const { return scale_; }
    // Flushes; the next painter has the new scale.
    void setScale(double scale);

private:
    QPaintDevice* device_;
    QImage* image_ = nullptr;
    double scale_;
    std::unique_ptr<QPainter> painter_;
    const void* user_ = nullptr;
};
