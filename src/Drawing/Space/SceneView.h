// How a scene is seen, and how the picture of it is wanted.
#pragma once

#include "Drawing/Space/SceneStyles.h"

// So far lines, edges and dots are moved towards the eye, or surfaces on which they lie would hide half of
// them. In box units.
constexpr double MarksBeforeSurfaces = 0.004;

// Where a scene is seen from, in box units.
struct SceneEye
{
    Vector3 place; // of length 1 and towards the eye, when that is at infinity
    bool isAtInfinity = false;

    Vector3 directionFrom(Vector3 const& point) const
    {
        return isAtInfinity ? place : Normalized(place - point);
    }
    // Whether it sees the side to which the normal of a surface through the point shows.
    bool isBefore(Vector3 const& normal, Vector3 const& point) const
    {
        return Dot(normal, isAtInfinity ? place : place - point) > 0;
    }
};

struct SceneView
{
    // From box units to the viewer's: the eye at the origin, x to the right, y up, z away from it.
    Matrix4 toEye;
    // From box units to points of the picture, y downward; z is a depth that grows away from the eye.
    Matrix4 toPicture;
    // Between these depths things are seen.
    double nearDepth = 0, farDepth = 1;
    SceneLighting lighting;
    // What lengths in points are multiplied with, and the width in points of which others are a part.
    double magnification = 1;
    double plotWidth = 0;

    friend bool operator==(SceneView const&, SceneView const&) = default;

    SceneEye eye() const;
    // Whether its matrices are of numbers.
    bool isUsable() const;

    double toPoints(SceneLength const& length) const
    {
        return length.isPartOfWidth ? length.value * plotWidth : length.value * magnification;
    }
};

enum class SceneDriver : std::uint8_t
{
    Automatic, // a graphics card where there is one
    Software
};

struct PictureWish
{
    Rect area;          // of the view's picture
    double density = 1; // pixels to a point
    SceneDriver driver = SceneDriver::Automatic;
    // A mesh that takes long may be drawn roughly, as while it is dragged.
    bool isCoarse = false;
};
