#include "Platform/Toolkit/ProgramPainting.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"

#include <QImage>
#include <QPainter>

void PaintByProgram(QPainter& painter, QRect const& place, QBrush const& ground,
                    std::function<void(Graphics& graphics)> const& draw)
{
    const double density = painter.device()->devicePixelRatioF();
    QImage image((QSizeF(place.size()) * density).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.fill(ground.color());
    DrawingSurface surface(image, density);
    {
        const std::unique_ptr<Graphics> graphics = CreateGraphics(nullptr, &surface, false);
        const GraphicsScope port(*graphics);
        draw(*graphics);
    }
    surface.flush();
    image.setDevicePixelRatio(density);
    painter.drawImage(place.topLeft(), image);
}
