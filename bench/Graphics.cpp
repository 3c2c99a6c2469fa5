// bench on contents
// Graphics from their expressions to pixels, beside the toolkit's painter with the same points.
#include "Bench.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Contents/InitContents.h"
#include "Drawing/BackEnds/SurfaceGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/ElementAt.h"
#include "Graphics/Editing/ElementPress.h"
#include "Graphics/GraphicRoot.h"
#include "Support/Folders.h"

#include <QApplication>
#include <QImage>
#include <QPainter>

#include <cmath>
#include <random>

namespace {

constexpr double Width = 360, Height = 220;

// A noisy wave.
std::vector<double> wave(int count)
{
    std::mt19937 random(1);
    std::vector<double> points;
    for (int i = 0; i < count; ++i) {
        const double x = 10.0 * i / count;
        points.push_back(x);
        points.push_back(std::sin(x) + double(random() % 1000) / 2000);
    }
    return points;
}

ExprRef graphicOf(char const* primitive, std::vector<double> const& points)
{
    const int dimensions[] = {int(points.size() / 2), 2};
    const auto rule = [](char const* name, ExprRef value) {
        return MakeRuleExpr(MakeSymbolExpr(name), std::move(value));
    };
    return MakeFunctionExpr(
        "GraphicsBox", MakeListExpr(MakeFunctionExpr(primitive, MakePackedArrayExpr(dimensions, points))),
        rule("Axes", Symbol::True), rule("AspectRatio", MakeRealExpr(Height / Width)),
        rule("ImageSize", MakeIntegerExpr(int(Width))));
}

class Picture
{
public:
    Picture()
        : image(400, 300, QImage::Format_ARGB32_Premultiplied), surface(image), graphics(nullptr, surface)
    {
        image.fill(Qt::white);
    }

    void draw(ExprRef const& expression)
    {
        BoxSlot box = BoxFromExpression(expression.get());
        FormatBox(box, DefaultSheetStyle("Output"));
        show(*box);
    }
    void show(Box& box) { DrawBox(graphics, box, 0, box.ascent, {}, LargeRect); }

private:
    QImage image;
    DrawingSurface surface;
    SurfaceGraphics graphics;
};

QList<QPointF> pixelsOf(std::vector<double> const& points)
{
    QList<QPointF> pixels;
    for (std::size_t i = 0; i < points.size(); i += 2)
        pixels.append({points[i] * Width / 10, Height * (1 - (points[i + 1] + 1) / 2.5)});
    return pixels;
}

void compare(char const* what, int count, double bound)
{
    const std::vector<double> points = wave(count);
    const ExprRef graphic = graphicOf("LineBox", points);
    Picture picture;
    QImage other(400, 300, QImage::Format_ARGB32_Premultiplied);
    other.fill(Qt::white);
    QPainter painter(&other);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::black, 0.5));
    const QList<QPointF> pixels = pixelsOf(points);
    bench::compare(
        what, bound, [&] { picture.draw(graphic); }, [&] { painter.drawPolyline(pixels); });
}

void measureDots(int count)
{
    const ExprRef graphic = graphicOf("PointBox", wave(count));
    Picture picture;
    bench::limit("1,000,000 dots", bench::bestOf(5, [&] { picture.draw(graphic); }) * 1000, 150, "ms");
}

void measureRaster(int size)
{
    std::mt19937 random(1);
    std::vector<double> numbers(std::size_t(size) * std::size_t(size));
    for (double& number : numbers)
        number = double(random()) / double(random.max());
    const int dimensions[] = {size, size};
    const ExprRef graphic = MakeFunctionExpr(
        "GraphicsBox", MakeFunctionExpr("RasterBox", MakePackedArrayExpr(dimensions, numbers)));
    Picture picture;
    bench::limit("a raster of 4000 by 4000 numbers", bench::bestOf(5, [&] { picture.draw(graphic); }) * 1000,
                 60, "ms");
}

// A drag in a graphic, with what a window does for each of its steps: the layout, then the picture.
class Dragging
{
public:
    explicit Dragging(ExprRef const& expression)
        : box(CreateBoxAround(BoxTypeNumber::BoxDataBox, BoxFromExpression(expression.get())))
    {
        layOut();
        for (graphic = box.get(); !graphic->isGraphicsRoot(); graphic = graphic->child(0)) {
        }
    }

    GraphicRoot& root() const { return static_cast<GraphicRoot&>(*graphic); }

    double secondsForStep(std::vector<SelectedElement> const& elements)
    {
        const std::unique_ptr<GraphicsPress> press = PressElements(elements);
        int way = 0;
        return bench::bestOf(10, [&] {
            way += FixCoordsPerPoint;
            press->dragTo(*box, {{}, {way, way}});
            layOut();
            picture.show(*box);
        });
    }

private:
    void layOut() { FormatBox(box, DefaultSheetStyle("Output")); }

    BoxSlot box;
    Box* graphic;
    Picture picture;
};

void measureDrags()
{
    std::vector<ExprRef> disks;
    std::mt19937 random(1);
    for (int i = 0; i < 10'000; ++i)
        disks.push_back(MakeFunctionExpr(
            "DiskBox", MakeListExpr({double(random() % 1000), double(random() % 1000)}), MakeIntegerExpr(3)));
    Dragging many(MakeFunctionExpr("GraphicsBox", MakeListExpr(std::span<ExprRef const>(disks))));
    GraphicRoot& graphic = many.root();
    auto* const element = static_cast<GraphicElement*>(graphic.child(0)->child(5000));
    bench::limit("one of 10,000 elements follows the mouse", many.secondsForStep({{element, 0, {}}}) * 1000,
                 16.7, "ms");
    const Point beside = {graphic.width / 2, (graphic.descent - graphic.ascent) / 2};
    bench::limit("what lies under the pointer among them",
                 bench::bestOf(50, [&] { bench::keep(ElementAt(graphic, beside)); }) * 1000, 1, "ms");

    Dragging line(graphicOf("LineBox", wave(1'000'000)));
    auto* const wavy = static_cast<GraphicElement*>(line.root().child(0)->child(0));
    std::vector<bool> chosen(1'000'000);
    chosen[500'000] = true;
    bench::limit("a point of a line with 1,000,000 follows", line.secondsForStep({{wavy, 0, chosen}}) * 1000,
                 100, "ms");
}

}

int main(int count, char** arguments)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(count, arguments);
    if (!LoadForFormulas(test::programPath("SystemFiles/FrontEnd/TextResources")))
        return 1;
    compare("a plot of 200 points with axes / its line alone", 200, 30);
    compare("a noisy line through 1,000,000 points / the painter", 1'000'000, 0.2);
    measureDots(1'000'000);
    measureRaster(4000);
    measureDrags();
}
