// Paints scenes with one driver.
#pragma once

#include "Drawing/Space/Painter/DeviceScene.h"
#include "Drawing/Space/Painter/DriverContext.h"
#include "Drawing/Space/Painter/Shaders.h"
#include "Drawing/Space/SceneView.h"

#include <map>
#include <optional>

// Rows of pixels in the program's memory, 0xAARRGGBB each, their colours multiplied by alpha.
struct PictureRows
{
    std::uint32_t* first;
    int width, height;
    std::size_t stride; // in pixels
};

// Lives on the driver's thread. What the driver cannot do throws a DriverFailure.
class ScenePainter
{
public:
    explicit ScenePainter(std::unique_ptr<DriverContext> context);
    ~ScenePainter();

    // The number stands for the scene until it is forgotten.
    void paint(std::uint64_t number, Scene const& scene, SceneView const& view, PictureWish const& wish,
               PictureRows const& rows);
    void forget(std::uint64_t number);

private:
    class Frame;
    class Target;

    // Both forms of a scene; the coarse one is made when it is needed.
    struct Kept
    {
        explicit Kept(Scene const& scene) : device(scene) {}

        DeviceScene device;
        double seconds = 0; // that the last picture took
        std::optional<Scene> coarse;
        std::optional<DeviceScene> coarseDevice;
    };

    // Numbers for the corners of so many squares.
    void reserveSquares(GLsizei count);
    void paint(DeviceScene& device, Scene const& scene, SceneView const& view, PictureWish const& wish,
               PictureRows const& rows);

    std::unique_ptr<DriverContext> context;
    ShaderPrograms programs;
    std::map<std::uint64_t, Kept> scenes;
    std::unique_ptr<Target> target;
    GLuint vertexArray = 0;
    DriverBuffer viewBlock, onlySurface, plainLights, surfaces, lights, lightings, strokes, dotStrokes,
        dashes;
    DriverBuffer squares, pieces, tops;
    GLsizei squareCount = 0;
};
