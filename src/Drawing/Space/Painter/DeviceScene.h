// What a driver keeps of a scene, whatever the view.
#pragma once

#include "Drawing/Space/Painter/GL.h"
#include "Drawing/Space/Scene.h"

#include <vector>

// A place with a number, of which lines and balls have two: a line the places of its ends, the number of its
// stroke, and its own with the two lowest bits for ends that are flat; a ball its centre and style, and its
// radius.
struct DeviceItem
{
    Scene::Position place;
    std::uint32_t number;
};

struct FlatEnds
{
    bool atStart = false, atEnd = false;
};
void AddLineItems(std::vector<DeviceItem>& items, Scene::Position const& start, Scene::Position const& end,
                  std::uint32_t stroke, std::uint32_t line, FlatEnds flat = {});

class DeviceScene
{
public:
    explicit DeviceScene(Scene const& scene);

    // Triangles stand in three groups: those whose both sides are opaque, those of which some sides are, and
    // those that may be translucent.
    struct Range
    {
        GLsizei first = 0, count = 0;
    };
    // The opaque ones come in layers: of surfaces in one plane the later layer shows.
    std::vector<Range> opaque;
    Range chosen, translucent;
    GLsizei edgeCount = 0; // corners of edges

    DriverBuffer vertices, triangles, edges, lines, dots, balls;
    GLsizei lineCount = 0, dotCount = 0, ballCount = 0;

    // Outlines as lines, for styles whose edges are broader than a pixel.
    DriverBuffer const& getOutlines(Scene const& scene);
    GLsizei outlineCount = 0;

private:
    DriverBuffer outlines;
    bool hasOutlines = false;
};
