// What a graphic in space shows, ready to be seen from anywhere: surfaces in triangles, lines, dots, balls
// and tubes. Positions are in box units: the plot range is centred on the origin, its longest edge is 1. A
// scene knows no boxes but by their numbers; SceneBuilder makes it.
#pragma once

#include "Drawing/Space/SceneStyles.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

// The element of a box that something belongs to: which of its polygons, lines or points.
struct SceneSource
{
    int box = -1;
    int element = 0;

    friend constexpr bool operator==(SceneSource const&, SceneSource const&) = default;
};

struct Scene
{
    using Index = std::uint32_t;
    using Position = std::array<float, 3>;

    // What lies at a corner of a surface. It is a plain record: drivers get it as it is.
    struct Vertex
    {
        Position position;
        std::array<std::int16_t, 4> normal; // in 1/32767; the last is not used
        std::array<std::uint8_t, 4> color;  // with its opacity; in force where hasColor is set
        std::uint32_t style : 31;           // in `surfaces`
        std::uint32_t hasColor : 1;
    };

    // Its triangles' corners run counter-clockwise for whoever sees the front.
    struct Polygon
    {
        SceneSource source;
        Index firstTriangle = 0, triangleCount = 0;
        Index style = 0; // of its edges, in `surfaces`
    };

    // Neighbours in `linePoints`. An end made by cutting the line is no true one.
    struct Line
    {
        SceneSource source;
        Index firstPoint = 0, pointCount = 0;
        Index style = 0; // in `lineStyles`
        bool startsCut = false, endsCut = false;
    };

    struct Dot
    {
        SceneSource source;
        Position position;
        Index style = 0; // in `dotStyles`
    };

    struct Ball
    {
        SceneSource source;
        Position center;
        float radius = 0;
        Index style = 0; // in `surfaces`
    };

    struct Tube
    {
        SceneSource source;
        Position start, end;
        float radius = 0;
        Index style = 0; // in `surfaces`
    };

    std::vector<SurfaceStyle> surfaces;
    std::vector<LineStyle> lineStyles;
    std::vector<DotStyle> dotStyles;

    std::vector<Vertex> vertices;
    std::vector<std::array<Index, 3>> triangles;
    // For each triangle: bit i tells that the edge from corner i to the next belongs to the polygon's
    // outline.
    std::vector<std::uint8_t> outlines;
    std::vector<Polygon> polygons;

    std::vector<Position> linePoints;
    std::vector<Line> lines;
    std::vector<Dot> dots;
    std::vector<Ball> balls;
    std::vector<Tube> tubes;
    // Points around a ball and from pole to pole, around a tube and along it.
    std::array<int, 2> spherePoints = {40, 30}, cylinderPoints = {40, 3};

    // Whether something shows what lies behind it.
    bool isTranslucent = false;

    // Names what drivers keep of the scene. It goes with the scene, and then so does that.
    mutable std::shared_ptr<class DeviceTicket const> onDevice;

    bool isEmpty() const
    {
        return triangles.empty() && lines.empty() && dots.empty() && balls.empty() && tubes.empty();
    }
};

// The edges of a polygon as lines, each as far as it goes on without a sharp bend; a closed one ends where it
// begins. Polygons that share an edge give it the same direction, so that its dashes agree.
std::vector<std::vector<Scene::Position>> ListOutlines(Scene const& scene, Scene::Polygon const& polygon);
