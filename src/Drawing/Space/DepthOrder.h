// Flat pieces of a scene in the order in which they hide one another, for one view.
#pragma once

#include "Drawing/Space/PlaneEquation.h"
#include "Drawing/Space/SceneView.h"

#include <cstdint>
#include <vector>

// A convex polygon, a segment of a line or a dot: three and more corners, two, or one.
struct SortedPiece
{
    struct Corner
    {
        Vector3 place;
        SceneColor color;
        float opacity = 1;
        // Of the edge to the next corner; of a line's point, that it was not made by cutting.
        bool isOutline = false;
        // Of that edge: the piece was cut there, and its other part is drawn before this one.
        bool isBesideRest = false;
    };

    std::vector<Corner> corners;
    SpaceGeometry::PlaneEquation plane; // of a polygon
    std::uint32_t owner = 0;            // whose piece it is; the caller counts them
};

// Cuts the piece; either part may have no corners. One may be drawn later than the other.
void CutPiece(SortedPiece const& piece, SpaceGeometry::PlaneEquation const& plane, SortedPiece& front,
              SortedPiece& behind, SortedPiece const* later = nullptr);

struct SortedPieces
{
    std::vector<SortedPiece> pieces;
    // False when so many pierce one another that not all were cut: those go by their distance.
    bool isExact = true;
};
// Those that pierce or surround one another are cut.
SortedPieces FromBackToFront(std::vector<SortedPiece> pieces, SceneEye const& eye);
