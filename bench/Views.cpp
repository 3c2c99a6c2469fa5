// bench on contents
// A surface in space from its boxes to a picture, and the steps in which the mouse turns it.
#include "Bench.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Contents/InitContents.h"
#include "Drawing/BackEnds/SurfaceGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Expressions/MakeExpr.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/ViewPress.h"
#include "Support/Folders.h"

#include <QApplication>
#include <QImage>

#include <cmath>

namespace {

// As many squares in both directions.
ExprRef surface(int squares)
{
    std::vector<double> places;
    for (int i = 0; i <= squares; ++i)
        for (int j = 0; j <= squares; ++j) {
            const double x = 2.0 * i / squares - 1, y = 2.0 * j / squares - 1;
            places.insert(places.end(), {x, y, 0.5 * std::sin(3 * x * y)});
        }
    std::vector<int> corners;
    for (int i = 0; i < squares; ++i)
        for (int j = 0; j < squares; ++j) {
            const int corner = i * (squares + 1) + j + 1;
            corners.insert(corners.end(), {corner, corner + squares + 1, corner + squares + 2, corner + 1});
        }
    const int placeShape[] = {int(places.size() / 3), 3}, cornerShape[] = {int(corners.size() / 4), 4};
    return MakeFunctionExpr(
        "Graphics3DBox",
        MakeFunctionExpr(
            "GraphicsComplex3DBox", MakePackedArrayExpr(placeShape, places),
            MakeListExpr(MakeFunctionExpr("EdgeForm", MakeSymbolExpr("None")),
                         MakeFunctionExpr("Polygon3DBox", MakePackedArrayExpr(cornerShape, corners)))),
        MakeRuleExpr(MakeSymbolExpr("Axes"), MakeSymbolExpr("True")),
        MakeRuleExpr(MakeSymbolExpr("ImageSize"), MakeIntegerExpr(360)));
}

}

int main(int argumentCount, char** arguments)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argumentCount, arguments);
    if (!LoadForFormulas(test::programPath("SystemFiles/FrontEnd/TextResources")))
        return 1;
    QImage image(800, 800, QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(2);
    image.fill(Qt::white);
    DrawingSurface drawingSurface(image);
    SurfaceGraphics graphics(nullptr, drawingSurface);
    const auto show = [&](BoxSlot& box) {
        FormatBox(box, DefaultSheetStyle("Output"));
        DrawBox(graphics, *box, 0, box->ascent, {}, LargeRect);
    };

    const auto read = [](int squares) {
        return CreateBoxAround(BoxTypeNumber::BoxDataBox, BoxFromExpression(surface(squares).get()));
    };
    BoxSlot first = read(10);
    show(first);
    BoxSlot box;
    const double shown = bench::bestOf(3, [&] {
        box = read(224);
        show(box);
    });
    bench::limit("50,000 polygons from an expression to the screen", shown * 1000, 200, "ms");

    box = read(500);
    show(box);
    Box* graphic = box.get();
    while (!graphic->isGraphicsRoot())
        graphic = graphic->child(0);
    const auto press = PressView(static_cast<Graphics3DBox&>(*graphic), ViewMotion::Rotate);
    int way = 0;
    const double step = bench::bestOf(20, [&] {
        way += FixCoordsPerPoint;
        press->dragTo(*box, {{}, {way, way}});
        show(box);
    });
    bench::limit("250,000 polygons follow the mouse", step * 1000, 40, "ms");
}
