// The programs that drivers run for each corner and pixel of a scene.
#pragma once

#include "Drawing/Space/Painter/GL.h"

#include <compare>
#include <map>
#include <tuple>

// What a program draws.
enum class Shape : unsigned char
{
    Surfaces,  // triangles of the scene's vertices
    Edges,     // lines between them, of a pixel
    ThinLines, // of a pixel
    Lines,     // with round ends
    Pixels,    // dots of a pixel
    Dots,      // round ones
    Balls,
    Blend, // lays what was collected over the picture
    Count
};

// What becomes of it.
enum class Pass : unsigned char
{
    Opaque,
    // Leaves out sides that are not drawn, or translucent.
    ChosenSides,
    // Keeps translucent pixels to blend them in order.
    Collect,
    Count
};

// What is known of surfaces and lights before they are drawn: programs made for that are much faster.
struct Shading
{
    static constexpr int mostPlainLights = 8;

    // Directional lights are the only ones; -1 for any others, or too many.
    int plainLights = -1;
    bool hasShine = true;
    bool hasOneSurface = false;

    friend auto operator<=>(Shading const&, Shading const&) = default;
};

class ShaderPrograms
{
public:
    ShaderPrograms() = default;
    ~ShaderPrograms();
    ShaderPrograms(ShaderPrograms const&) = delete;
    ShaderPrograms& operator=(ShaderPrograms const&) = delete;

    // Compiled when it is first used; throws a DriverFailure when the driver refuses it.
    void use(Shape shape, Pass pass, Shading const& shading = {});

private:
    std::map<std::tuple<Shape, Pass, Shading>, GLuint> programs;
};
