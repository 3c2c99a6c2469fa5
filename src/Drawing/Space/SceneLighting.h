// What light makes of surfaces.
#pragma once

#include "Drawing/Space/SceneView.h"

// The lights in their places in the box, those that stay with the viewer, too.
SceneLighting PlaceLights(SceneLighting const& lighting, SceneView const& view);

// The colour of one side, to which the normal of length 1 shows. The lights have been placed.
SceneColor LightSurface(SurfaceLook const& look, SceneLighting const& lighting, Vector3 const& place,
                        Vector3 const& normal, SceneEye const& eye);
