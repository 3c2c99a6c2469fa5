// The lights of a graphic in space, as the option Lighting gives them.
#pragma once

#include "Drawing/Space/SceneBuilder.h"

class ExprObject;

// Automatic, "Neutral", None, or a list of lights: {"Directional", colour, from}, {"Point", …}, {"Spot", …}
// and
// {"Ambient", colour}, or shorter, {colour, from}. What is wrong is left out, and reported when that is asked
// for.
SceneLighting ReadLighting(ExprObject const* value, PlotBox const& box, bool reports);
