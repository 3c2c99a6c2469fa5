// Lines in dashes, whose lengths are measured on the picture.
#pragma once

#include "Drawing/Space/Scene.h"
#include "Drawing/Space/SceneView.h"

#include <functional>
#include <span>

// A part of a line in box units. An end that lies within a dash, or at the end of one, is cut: it is flat.
struct LinePart
{
    Vector3 start, end;
    bool startsCut = false, endsCut = false;
};

// In one picture nobody can tell more of them apart, and their author could have filled the memory.
constexpr double MostDashes = 200'000;

// What shows of the line in this part of the picture, dash by dash and bend by bend. From where there are no
// dashes left for it, it is whole.
void CutIntoDashes(std::span<Scene::Position const> points, std::span<SceneLength const> dashing,
                   SceneView const& view, FloatRect const& area, double& dashesLeft,
                   std::function<void(LinePart const&)> const& emit);
