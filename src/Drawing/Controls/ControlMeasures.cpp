#include "Drawing/Controls/ControlMeasures.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Foundation/Everlasting.h"

#include <QImage>

namespace {

struct Measures
{
    QImage pixel{1, 1, QImage::Format_ARGB32_Premultiplied};
    DrawingSurface surface{pixel};
    std::unique_ptr<Graphics> const graphics = CreateGraphics(nullptr, &surface, false);
};

}

Graphics& ControlMeasures()
{
    static Everlasting<Measures> only;
    return *only->graphics;
}
