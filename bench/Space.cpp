// bench on canvas
// Scenes in space, 720 by 720 pixels, by the software driver: views a second while they turn, the first
// picture and those at rest.
#include "Bench.h"

#include "Drawing/Space/PaintScene.h"
#include "Drawing/Space/SceneBuilder.h"
#include "Images/Bitmap.h"

#include <numbers>

namespace {

constexpr PlotBox box = {{-1, -1, -1}, {1, 1, 1}, {1, 1, 1}};
constexpr double size = 720;

SceneView viewFrom(double angle)
{
    const Vector3 eye = {3.2 * std::cos(angle), 3.2 * std::sin(angle), 1.5};
    Vector3 sight = -eye;
    Matrix4 moved, turned, projection, middle, points;
    moved.setTranslation(-eye.x, -eye.y, -eye.z);
    turned.setLookAlong(sight);
    turned.negateRowZ();
    projection.setPerspective(0.5, 30);
    middle.setTranslation(0.5, 0.5, 0);
    points.setPlaneTransform({size, 0, 0, -size, 0, size});
    SceneView view;
    view.toEye = turned * moved;
    view.toPicture = points * middle * projection * view.toEye;
    view.nearDepth = projection.mapPoint({0, 0, 2}).z;
    view.farDepth = projection.mapPoint({0, 0, 5}).z;
    view.plotWidth = size;
    view.lighting.ambient = {0.3f, 0.2f, 0.4f};
    for (const Vector3 from : {Vector3{2, 0, -2}, Vector3{2, 2, -2}, Vector3{0, 2, -2}}) {
        SceneLight light;
        light.staysWithViewer = true;
        light.diffuse = light.specular = {0.4f, 0.4f, 0.4f};
        light.direction = from;
        view.lighting.lights.push_back(light);
    }
    return view;
}

SurfaceStyle surface(double opacity = 1)
{
    SurfaceStyle style;
    style.front.color = {1, 0.9f, 0.7f};
    style.front.isLit = true;
    style.front.opacity = opacity;
    style.back = style.front;
    return style;
}

// As many squares in both directions, with normals that are blended.
std::shared_ptr<Scene const> plot(int squares, double opacity = 1)
{
    std::vector<Vector3> places, normals;
    for (int i = 0; i <= squares; ++i)
        for (int j = 0; j <= squares; ++j) {
            const double x = 2.0 * i / squares - 1, y = 2.0 * j / squares - 1;
            places.push_back({x, y, 0.5 * std::sin(3 * x * y)});
            normals.push_back({-1.5 * y * std::cos(3 * x * y), -1.5 * x * std::cos(3 * x * y), 1});
        }
    SceneBuilder builder(box);
    builder.setSurface(surface(opacity));
    const int points = builder.addSharedPoints({places, normals});
    for (int i = 0; i < squares; ++i)
        for (int j = 0; j < squares; ++j) {
            const int corner = i * (squares + 1) + j;
            builder.addPolygon(points,
                               std::array{corner, corner + squares + 1, corner + squares + 2, corner + 1});
        }
    return builder.finish();
}

std::shared_ptr<Scene const> manyBalls(int count)
{
    SceneBuilder builder(box);
    builder.setSurface(surface());
    for (int i = 0; i < count; ++i) {
        const double turn = i * 2.399963, height = 1.8 * i / count - 0.9,
                     reach = 0.9 * std::sqrt(1 - height * height);
        builder.addBall({reach * std::cos(turn), reach * std::sin(turn), height}, 0.025);
    }
    return builder.finish();
}

double secondsForView(Scene const& scene, bool isCoarse)
{
    constexpr Rect area = {0, 0, int(size) * FixCoordsPerPoint, int(size) * FixCoordsPerPoint};
    double angle = 0;
    return bench::bestOf(30, [&] {
        bench::keep(PaintScene(scene, viewFrom(angle += 0.1), {area, 1, SceneDriver::Software, isCoarse}));
    });
}

}

int main()
{
    double first = 0;
    {
        const std::shared_ptr<Scene const> ball = manyBalls(1);
        first = bench::bestOf(1, [&] { bench::keep(secondsForView(*ball, false)); }) * 1000;
    }
    bench::limit("the driver's start, and 30 views of a ball", first, 1500, "ms");

    std::shared_ptr<Scene const> surface;
    const double made = bench::bestOf(3, [&] { surface = plot(500); }) * 1000;
    bench::limit("250,000 polygons made into a scene", made, 200, "ms");
    bench::limit("a view of them at rest", secondsForView(*surface, false) * 1000, 150, "ms");
    bench::limit("and while it is dragged", secondsForView(*surface, true) * 1000, 40, "ms");
    bench::limit("100,000 triangles", secondsForView(*plot(224), false) * 1000, 33, "ms");
    bench::limit("250,000 translucent polygons", secondsForView(*plot(500, 0.5), false) * 1000, 300, "ms");
    bench::limit("10,000 balls", secondsForView(*manyBalls(10'000), false) * 1000, 33, "ms");
}
