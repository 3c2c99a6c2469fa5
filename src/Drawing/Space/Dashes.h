// Lines in dashes, whose lengths are measured on the picture.
#pragma once

#include "Drawing/Space/Scene.h"
#include "Drawing/Space/SceneView.h"

#include <functional>
#include <span>

// A part of a line in box units. An end that lies within a dash, or at the end of one, is cut: it is flat.
struct LinePart
{
    GTVector start, end;
    bool startsCut = false, endsCut = false;
};

// What shows of the line in this part of the picture, dash by dash and bend by bend.
void CutIntoDashes(std::span<Scene::Position const> points, std::span<SceneLength const> dashing,
                   SceneView const& view, FloatRect const& area,
                   std::function<void(LinePart const&)> const& emit);
