#pragma once

#include "Drawing/Space/Scene.h"

// The same scene with far fewer triangles: vertices that lie in one cell of a grid fall together. It shows
// while a view is turned that takes too long otherwise.
Scene MakeCoarseScene(Scene const& scene);
