// What of a selection lies in a graphic in the plane: elements, or points of them.
#pragma once

#include "Editing/SelectionSegments.h"
#include "Foundation/Geometry.h"

#include <functional>
#include <optional>
#include <vector>

class Box;
class CoordinateFrames;
class GraphicElement;
class GraphicRoot;
class Selection;
enum class GraphicsTool;

// One point of an element, as it is drawn. A character stands for each in a selection, and in lines the one
// behind it for the way to the next point.
struct ElementPoint
{
    int number; // among those of all places
    int list;   // the points of a list follow one another
    int character;
    FloatPoint shown;
};
void ForEachElementPoint(GraphicElement const& element, CoordinateFrames const& frames,
                         std::function<void(ElementPoint const&)> const& visit);

struct SelectedElement
{
    GraphicElement* element;
    int position;             // in the selection's root
    std::vector<bool> chosen; // its points, by their numbers; empty when it is selected whole
};
// The innermost that have a place, in the order in which they are drawn.
std::vector<SelectedElement> SelectedElements(Selection const& selection);

// The same elements as the tool takes hold of them: by their points, or whole.
SelectionSegments SegmentsForTool(Selection const& selection, GraphicsTool tool);

// The frame around elements that are selected whole, in drawing coordinates of the root; none where nothing
// can be stretched, as texts.
std::optional<Rect> FrameOfElements(Selection const& selection);
// Its handles lie outside, so that they cover nothing small.
Rect HandlesAround(Rect frame);
// Of one box that stands in a graphic.
Rect RectOfElement(GraphicElement const& element);
// The elements that lie wholly in the frame, and groups; when points of one element were selected before, its
// points.
SelectionSegments ElementsInFrame(GraphicRoot const& graphic, Rect const& frame, Selection const& before);
