#include "Platform/Toolkit/ProgramPainting.h"

#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"

#include <QImage>
#include <QPainter>

void PaintByProgram(QPainter& painter, QRect const& place, QBrush const& ground,
                    std::function<void(NGraphics& graphics)> const& draw)
{
    const double density = painter.device()->devicePixelRatioF();
    QImage image((QSizeF(place.size()) * density).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.fill(ground.color());
    DrawingSurface surface(image, density);
    {
        const std::unique_ptr<NGraphics> graphics = CreateGraphics(nullptr, &surface, false);
        const PortScope port(*graphics);
        draw(*graphics);
    }
    surface.flush();
    image.setDevicePixelRatio(density);
    painter.drawImage(place.topLeft(), image);
}
