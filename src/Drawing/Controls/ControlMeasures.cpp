#include "Drawing/Controls/ControlMeasures.h"

#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "Foundation/Everlasting.h"

#include <QImage>

namespace {

struct Measures
{
    QImage pixel{1, 1, QImage::Format_ARGB32_Premultiplied};
    DrawingSurface surface{pixel};
    std::unique_ptr<NGraphics> const graphics = CreateGraphics(nullptr, &surface, false);
};

}

NGraphics& ControlMeasures()
{
    static Everlasting<Measures> only;
    return *only->graphics;
}
