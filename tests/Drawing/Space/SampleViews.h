// Views and surfaces for tests of scenes.
#pragma once

#include "Drawing/Space/SceneBuilder.h"
#include "Drawing/Space/SceneView.h"

constexpr PlotBox unitBox = {{-1, -1, -1}, {1, 1, 1}, {1, 1, 1}};

// From a point in box units to the middle of the box; a picture of so many points.
SceneView LookFrom(Vector3 const& eye, double pictureSize, double degrees = 40);
// The same with parallel lines of sight.
SceneView LookAlong(Vector3 const& towardsEye, double pictureSize);

// Of this colour whatever the light, or what white light from the viewer makes of it.
SurfaceStyle PlainSurface(SceneColor const& color, double opacity = 1);
SurfaceStyle LitSurface(SceneColor const& color, double opacity = 1);
