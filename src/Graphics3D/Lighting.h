// The lights of a graphic in space, as the option Lighting gives them.
#pragma once

#include "Drawing/Space/SceneBuilder.h"
#include "Expressions/ExprObject.h"

class Camera;

// Automatic, "Neutral", None, or a list of lights: {"Directional", colour, from}, {"Point", …}, {"Spot", …}
// and
// {"Ambient", colour}, or shorter, {colour, from}. What is wrong is left out, and reported when that is asked
// for.
SceneLighting ReadLighting(ExprObject const* value, PlotBox const& box, bool reports);

// The same lights in the form in which they are given, turned for the viewer around the middle of the view.
// The axis is his: x to the right, y up, z towards him.
ExprRef TurnLights(ExprObject const* value, Camera const& camera, Vector3 const& axis, double radians);
