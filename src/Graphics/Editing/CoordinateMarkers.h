// The places that were marked in a graphic to read their coordinates: points and rectangles. They are parts
// of the plot's rectangle, so they stay where they were put when the range changes.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Geometry.h"

#include <optional>
#include <string>
#include <vector>

class GraphicRoot;
class Graphics;

struct CoordinateMarker
{
    FloatPoint first, second; // opposite corners; the same for a point
    bool isRectangle = false;
};

class CoordinateMarkers
{
public:
    // What of a marker follows the mouse.
    struct Hold
    {
        std::size_t marker;
        bool movesLeft, movesRight, movesBottom, movesTop; // the sides of first, second, first, second
    };

    bool isEmpty() const { return markers.empty(); }
    // Places are in drawing coordinates. Answers the new one, a rectangle by its second corner.
    Hold add(GraphicRoot const& graphic, FloatPoint const& place, bool isRectangle);
    void remove(Hold const& hold) { markers.erase(markers.begin() + std::ptrdiff_t(hold.marker)); }
    // The last of those that are there.
    std::optional<Hold> at(GraphicRoot const& graphic, FloatPoint const& place) const;
    void move(GraphicRoot const& graphic, Hold const& hold, FloatPoint const& way);
    // A rectangle that was never opened is none.
    void removeEmptyRectangle();

    void draw(Graphics& graphics, GraphicRoot const& graphic) const;
    // As they are copied, by the option CoordinatesToolOptions.
    std::u16string text(GraphicRoot& graphic) const;

private:
    std::vector<CoordinateMarker> markers;
};

// What the axes of a plot say there: 100 on a logarithmic one, where it is drawn at 2.
FloatPoint ValuesAt(GraphicRoot const& graphic, FloatPoint const& place);

// "DisplayFunction" or "CopiedValueFunction" of the graphic's CoordinatesToolOptions.
ExprRef CoordinatesToolFunction(GraphicRoot const& graphic, char const* name);
