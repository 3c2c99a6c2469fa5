#include "Graphics/Editing/ElementSelecting.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/HitTest.h"
#include "Editing/Selection.h"
#include "Graphics/Editing/ElementAt.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/GraphicsTools.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr double Nearby = 4;

// From the outermost in. Transformations belong to what is in them.
std::vector<Box const*> unitsAround(Box const& element, Box const& graphic)
{
    std::vector<Box const*> units = {&element};
    for (Box const* box = element.parent; box != &graphic; box = box->parent)
        if (IsGraphicsContainerType(box->typeNumber()) &&
            !box->is(BoxTypeNumber::GeometricTransformationBox) &&
            !box->is(BoxTypeNumber::GeometricTransformation3DBox))
            units.push_back(box);
    std::ranges::reverse(units);
    return units;
}

// ContentSelectable of a group, a complex or an inset.
Decision choiceOf(Box const& unit)
{
    using enum CommandOrOption;
    for (const CommandOrOption option :
         {GraphicsGroupBoxOptionsContentSelectable, GraphicsComplexBoxOptionsContentSelectable,
          InsetBoxOptionsContentSelectable, GraphicsGroup3DBoxOptionsContentSelectable,
          GraphicsComplex3DBoxOptionsContentSelectable})
        if (OptionValue const* const value = unit.optionValues()->option(option))
            return value->keywordValue<Decision>();
    return Decision::Automatic;
}

// The point there, the way between two, or all points.
void selectPointAt(GraphicElement const& element, FloatPoint const& at, int start, Selection& selection)
{
    constexpr std::size_t most = 1000; // more of them are hard to tell apart
    CoordinateFrames frames;
    BoxComputeRootOffset(&element, frames);
    std::vector<ElementPoint> points;
    ForEachElementPoint(element, frames, [&](ElementPoint const& point) { points.push_back(point); });
    const auto distance = [&](ElementPoint const& point) {
        return std::hypot(point.shown.x - at.x, point.shown.y - at.y);
    };
    const auto nearest = std::ranges::min_element(points, {}, distance);
    if (nearest == points.end())
        return;
    if (distance(*nearest) <= Nearby || points.size() > most)
        return selection.segments.set(start + nearest->character, start + nearest->character + 1);
    const bool isLine = element.places().size() == 1;
    for (std::size_t i = 1; isLine && i < points.size(); ++i)
        if (points[i].list == points[i - 1].list &&
            DistanceToSegment(at, points[i - 1].shown, points[i].shown) <= Nearby)
            return selection.segments.set(start + points[i - 1].character + 1,
                                          start + points[i - 1].character + 2);
    selection.segments.clear();
    for (ElementPoint const& point : points)
        selection.segments.include(start + point.character, start + point.character + 1);
}

}

Box const* SelectElementAt(GraphicRoot const& graphic, Point point, int position, Selection& selection,
                           HitTest& info)
{
    const GraphicsTool tool = CurrentGraphicsTool(Tools2D);
    GraphicElement const* const element = IsSelectingTool(tool) ? ElementAt(graphic, point) : nullptr;
    if (!element)
        return nullptr;
    info.boxPath.push_back(&graphic);
    SelectionSegments const& selected = info.selected->segments;
    selection.type = GraphicsBoxRange;
    int start = 0;
    for (Box const* const unit : unitsAround(*element, graphic)) {
        start = position + unit->characterOffsetInAncestor(&graphic);
        const int end = start + unit->characterCount;
        // Points in space can't be taken hold of.
        const bool hasParts = unit != element || element->childCount() > 0 || !element->places().empty();
        const Decision choice = choiceOf(*unit);
        const bool isOpened = info.clickCount > 1 && selected == SelectionSegments(start, end);
        const bool isEntered =
            hasParts && (choice == Decision::True || (choice != Decision::False && isOpened));
        const bool takesPoints = hasParts && unit == element && tool == GraphicsTool::Reshape;
        info.entersElement |= isEntered;
        if (isEntered || takesPoints || selected.isStrictlyWithin(start, end))
            continue;
        selection.segments.set(start, end);
        return unit;
    }
    CoordinateFrames around, inside;
    BoxComputeRootOffset(graphic.child(0), around);
    const Point shown = around.frame().device.mapFixPoint(point);
    if (element->childCount() == 0) {
        selectPointAt(*element, {FixCoordToPoints(shown.x), FixCoordToPoints(shown.y)}, start, selection);
        return element;
    }
    BoxComputeRootOffset(element, inside);
    return element->selectAtPoint(inside.frame().device.inverseMapFixPoint(shown), start, selection, info);
}

static Box const* wordsOfElement(Selection& selection)
{
    Box const* const element = StripPassThroughBoxes(selection.selectedBox());
    return element && element->is(BoxTypeNumber::InsetBox) ? element->child(0) : nullptr;
}

bool HasPlaceForWords(Selection& selection)
{
    return !selection.isInsideGraphics() || wordsOfElement(selection);
}

bool SelectPlaceForWords(Selection& selection)
{
    if (!selection.isInsideGraphics())
        return true;
    Box const* const words = wordsOfElement(selection);
    if (!words)
        return false;
    const int start = words->characterOffsetInAncestor(selection.root);
    selection.setRange(start, start + words->characterCount);
    selection.restructureAndCompute(RetryNearest);
    return true;
}
