// Groups, which element covers which, and what comes from elsewhere.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Foundation/Geometry.h"

#include <optional>

class Box;
class Selection;

// What the numbers of elements come to in their graphic.
struct GraphicUnits
{
    FloatPoint length; // of one, in points at 100%
    bool hasAxes;      // that tell them
};

// What they change is selected afterwards. False when there is nothing to change.
bool GroupElements(Selection& selection);
bool UngroupElements(Selection& selection);
// Within the graphic or group that they are in.
bool MoveElements(Selection& selection, bool isToFront);
// The elements that are selected, as they look there; null without any.
BoxSlot CopyOfElements(Selection const& selection);
// Of the graphic in the plane whose elements are selected.
std::optional<GraphicUnits> UnitsOfElements(Selection const& selection);
// Deletes points of lines and areas that are selected by themselves, with whatever else is selected. False
// where there are only whole elements.
bool RemovePoints(Selection& selection);
// Whether it goes into a graphic: elements do when that is selected, too.
bool TakesElements(Selection& selection, Box const& pasted);
// In front of all others, beside what is selected. What is no element itself becomes an inset in the middle.
// Elements keep their numbers where axes told them and do so here, and between graphics alike; else they look
// as they did in the units that they come from.
bool PasteElements(Selection& selection, BoxSlot pasted, std::optional<GraphicUnits> const& units = {});
