#include "SampleViews.h"

#include <algorithm>

namespace {

SceneView makeView(Vector3 const& eye, Matrix4 const& projection, double pictureSize)
{
    Vector3 sight = -eye;
    Matrix4 moved, turned, toMiddle, toPoints;
    moved.setTranslation(-eye.x, -eye.y, -eye.z);
    turned.setLookAlong(sight);
    turned.negateRowZ();
    toMiddle.setTranslation(0.5, 0.5, 0);
    toPoints.setPlaneTransform(Transform2D(pictureSize, 0, 0, -pictureSize, 0, pictureSize));

    SceneView view;
    view.toEye = turned * moved;
    view.toPicture = toPoints * toMiddle * projection * view.toEye;
    const double far = Length(eye) + 1, near = std::max(Length(eye) - 1, far / 1000);
    view.nearDepth = projection.mapPoint({0, 0, near}).z;
    view.farDepth = projection.mapPoint({0, 0, far}).z;
    view.plotWidth = pictureSize;
    view.lighting.ambient = {0.2f, 0.2f, 0.2f};
    view.lighting.lights = {
        {.staysWithViewer = true, .diffuse = {0.8f, 0.8f, 0.8f}, .direction = {0, 0, -1}}};
    return view;
}

SurfaceStyle bothSides(SurfaceLook const& look)
{
    SurfaceStyle style;
    style.front = style.back = look;
    return style;
}

}

SceneView LookFrom(Vector3 const& eye, double pictureSize, double degrees)
{
    Matrix4 projection;
    projection.setPerspective(0.5, degrees);
    return makeView(eye, projection, pictureSize);
}

SceneView LookAlong(Vector3 const& towardsEye, double pictureSize)
{
    Matrix4 projection;
    projection.scaleRows(0.5, 0.5, 0.5);
    return makeView(Normalized(towardsEye) * 2, projection, pictureSize);
}

SurfaceStyle PlainSurface(SceneColor const& color, double opacity)
{
    SurfaceLook look;
    look.color = color;
    look.opacity = opacity;
    return bothSides(look);
}

SurfaceStyle LitSurface(SceneColor const& color, double opacity)
{
    SurfaceStyle style = PlainSurface(color, opacity);
    style.front.isLit = style.back.isLit = true;
    return style;
}
