// Makes a scene of what boxes hold, in plot coordinates.
//
//     SceneBuilder builder(plotBox, clipPlanes);
//     builder.beginBox(number);
//     builder.setSurface(style);
//     builder.addPolygon({.places = corners});
//     const std::shared_ptr<Scene const> scene = builder.finish();
//
// Transformations, the faces of the plot's box and the clip planes act on everything here, once: whoever adds
// an element asks for none of them.
#pragma once

#include "Drawing/Space/PlaneEquation.h"
#include "Drawing/Space/Scene.h"

#include <span>

// The box around a plot. Its edges are as long as the ratios, of which the largest is 1.
struct PlotBox
{
    Vector3 least, most;
    Vector3 ratios{1, 1, 1};

    // The two ways between plot coordinates and box units.
    Vector3 toBoxUnits(Vector3 const& place) const;
    Vector3 toPlot(Vector3 const& place) const;
};

// The corners of polygons. Normals and colours are as many as places, or none; one without a direction stands
// for that of the polygon, an empty colour for that of the surface.
struct ScenePoints
{
    std::span<Vector3 const> places;
    std::span<Vector3 const> normals = {};
    std::span<TypedColor const> colors = {};
};

class SceneBuilder
{
public:
    explicit SceneBuilder(PlotBox const& box, std::span<SpaceGeometry::PlaneEquation const> clipPlanes = {});
    ~SceneBuilder();
    SceneBuilder(SceneBuilder const&) = delete;
    SceneBuilder& operator=(SceneBuilder const&) = delete;

    // How finely balls and tubes are made.
    void setSpherePoints(int around, int fromPoleToPole);
    void setCylinderPoints(int around, int along);

    PlotBox const& getBox() const;

    // What follows belongs to this box; its elements are counted from 0.
    void beginBox(int number);
    // To one more than the last.
    void beginNextBox();
    // Maps what follows until it is ended, within the transformations around it.
    void beginTransformation(Matrix4 const& transformation);
    void endTransformation();

    void setSurface(SurfaceStyle const& style);
    void setLine(LineStyle const& style);
    void setDot(DotStyle const& style);

    // Flat or not, with any outline. One without an area counts as an element and shows nothing.
    void addPolygon(ScenePoints const& corners);
    void addLine(std::span<Vector3 const> points);
    void addDot(Vector3 const& place);
    void addBall(Vector3 const& center, double radius);
    void addTube(Vector3 const& start, Vector3 const& end, double radius);
    void addCuboid(Vector3 const& corner, Vector3 const& opposite);

    // Points that many polygons share. What lies there is worked out once for all of them; the spans must
    // live as long as polygons name the points, which they do by their number from 0.
    int addSharedPoints(ScenePoints const& points);
    void addPolygon(int sharedPoints, std::span<int const> corners);

    // Once, at the end.
    std::shared_ptr<Scene const> finish();

private:
    class Work;
    std::unique_ptr<Work> work;
};
