// Surfaces of triangles whose colours and opacities are blended between their corners.
#pragma once

#include "Foundation/Geometry.h"
#include "Images/Bitmap.h"

#include <span>
#include <vector>

struct GraphicsState;

// One of three; a span of them holds triangle after triangle.
struct ShadedCorner
{
    Point point;
    RGBColor color;
    float opacity = 1;
};

bool AreOpaque(std::span<ShadedCorner const> corners);
Rect BoundsOfTriangles(std::span<ShadedCorner const> corners);
// In device coordinates, with the state's opacity.
std::vector<ShadedCorner> TrianglesOnDevice(std::span<ShadedCorner const> corners,
                                            GraphicsState const& state);

struct PictureOfTriangles
{
    CountedRef<Bitmap> bitmap; // null where none of them is in the area
    FloatRect place;
};
// With so many pixels to a point, which lie on the same grid whatever the area. A pixel belongs to the
// triangle that its middle is in: between neighbours nothing shines through, and nothing lies twice.
PictureOfTriangles PaintTriangles(std::span<ShadedCorner const> corners, double density, Rect const& area);
