// The camera of a graphic in space: what its view options say, as matrices and ranges.
#pragma once

#include "Drawing/Space/SceneBuilder.h"
#include "Drawing/Space/SceneView.h"

#include <array>
#include <optional>

// The view options as they are given. Places are in box units unless something else is said.
struct ViewRequest
{
    Vector3 viewPoint{1.3, -2.4, 2};
    bool isAtInfinity = false;     // the view point is a direction
    Vector3 center{0.5, 0.5, 0.5}; // scaled: 0 to 1 across the plot range
    Vector3 vertical{0, 0, 1};     // scaled, too
    // The point at which the view looks stands there in the picture.
    FloatPoint imageCenter{0.5, 0.5};

    std::optional<double> angle; // degrees; nothing takes as much as the box needs
    double mostAutomaticAngle = 35;
    bool isSphericalRegion = false;             // room for every rotation
    std::optional<std::array<double, 2>> range; // distances in box units; nothing shows the whole box
    std::optional<FloatRect> imageRange;        // while the view is turned the picture stays as large

    // In place of all that. They take plot coordinates to the eye, and those of the eye to the picture.
    std::optional<Matrix4> viewMatrix, projectionMatrix;
};

class Camera
{
public:
    // Whatever is wrong with a view, some view comes out.
    void setUp(PlotBox const& plotBox, ViewRequest const& request);

    PlotBox const& plotBox() const { return box; }
    Matrix4 const& viewMatrix() const { return toEye; }
    // From there to the plane of the picture.
    Matrix4 const& projectionMatrix() const { return projection; }
    // To the plane of the picture, which a cone of the view's angle covers from 0 to 1.
    Matrix4 const& fullMatrix() const { return toPlane; }
    // The part of that plane that is shown.
    FloatRect const& imageRange() const { return image; }
    FloatPoint const& imageCenter() const { return imagePlace; } // as it was asked for
    // Whether that part is as large as the box needs.
    bool followsBox() const { return isFollowing; }
    // Whether all of the box shows there.
    bool showsBox() const { return isShowingBox; }
    double viewAngle() const { return angle; }
    Vector3 const& eye() const { return eyePlace; }
    Vector3 const& viewCenter() const { return centerPlace; }
    Vector3 const& viewVertical() const { return up; } // of length 1 and as it is seen, in box units
    bool isEyeAtInfinity() const { return isParallel; }
    // Between these distances from the eye things are seen.
    std::array<double, 2> const& viewRange() const { return distances; }

    // With the lights and lengths of the graphic left to the caller.
    SceneView makeView(Transform2D const& planeToPicture) const;

    // Corner i of the box, by the bits of i, in box units.
    Vector3 corner(int i) const;
    // Whether the outer side of that face is seen.
    bool isFaceInFront(int axis, bool isAtMost) const;
    // Whether one of the faces beside the edge is: it runs from the corner along the axis.
    bool isEdgeInFront(int corner, int axis) const;
    // Before the eye, and not cut off by the range of the view.
    bool isInView(Vector3 const& place) const;
    // Where the line of sight through a point of the picture's plane enters the box and leaves it, in plot
    // coordinates; one that misses the box is followed between the two faces that it meets most directly.
    std::array<Vector3, 2> lineOfSight(FloatPoint const& inPlane) const;

private:
    double automaticAngle(ViewRequest const& request) const;
    void findDepths(ViewRequest const& request);
    void findImageRange(ViewRequest const& request);

    PlotBox box;
    Matrix4 toEye, projection, toPlane;
    Vector3 eyePlace, centerPlace, up{0, 0, 1};
    double angle = 35, nearDepth = 0, farDepth = 1;
    std::array<double, 2> distances = {};
    bool seesWholeBox = true; // no corner is behind the eye
    bool isParallel = false, isFollowing = true, isShowingBox = true, isCut = false;
    FloatRect image{0, 1, 0, 1};
    FloatPoint imagePlace{0.5, 0.5};
};

// How many box units make one of the plot, along the line of sight from that point to the middle of the box:
// distances are given in the plot, where the axes may have different scales.
double UnitsOfSight(PlotBox const& box, Vector3 const& from);
