#include "Graphics/Editing/SelectedElements.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Editing/Selection.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/GraphicsTools.h"

#include <algorithm>

namespace {

std::vector<bool> chosenPoints(GraphicElement const& element, int position, SelectionSegments const& segments)
{
    std::vector<bool> chosen;
    std::vector<int> lists;
    std::vector<bool> goesOn; // the way to the next one is selected
    CoordinateFrames frames;
    BoxComputeRootOffset(&element, frames);
    ForEachElementPoint(element, frames, [&](ElementPoint const& point) {
        const int place = position + point.character;
        chosen.push_back(segments.contains(place, place + 1));
        goesOn.push_back(segments.contains(place + 1, place + 2));
        lists.push_back(point.list);
    });
    if (element.places().size() != 1)
        return chosen;
    for (std::size_t i = 0, start = 0; i < chosen.size(); ++i) {
        if (i > 0 && lists[i] != lists[i - 1])
            start = i;
        if (!goesOn[i])
            continue;
        const bool isLast = i + 1 == chosen.size() || lists[i + 1] != lists[i];
        chosen[i] = chosen[isLast ? start : i + 1] = true;
    }
    return chosen;
}

class Gatherer
{
public:
    explicit Gatherer(SelectionSegments const& segments) : segments(segments) {}

    void visit(Box& box, int position)
    {
        const int end = position + box.characterCount;
        if (!segments.intersects(position, end))
            return;
        if (box.isGraphicsRoot() && segments.contains(position, end))
            return; // as a whole
        GraphicElement* const element = AsGraphicElement(&box);
        if (element && element->isElement() && segments.contains(position, end)) {
            found.push_back({element, position, {}});
            return;
        }
        if (element && box.childCount() == 0 && !element->places().empty()) {
            found.push_back({element, position, chosenPoints(*element, position, segments)});
            return;
        }
        std::vector<ChildOffsets> offsets(std::size_t(box.childCount()));
        box.childOffsets(offsets);
        for (int i = 0; i < box.childCount(); ++i)
            if (Box* const child = box.child(i))
                visit(*child, position + offsets[std::size_t(i)].characters);
    }

    std::vector<SelectedElement> found;

private:
    SelectionSegments const& segments;
};

}

void ForEachElementPoint(GraphicElement const& element, CoordinateFrames const& frames,
                         std::function<void(ElementPoint const&)> const& visit)
{
    const std::vector<CoordinateArray const*> places = element.places();
    const bool isLine = places.size() == 1;
    int number = 0, character = element.type().charactersBefore;
    FloatPoint first;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const bool isWay = element.isWay(int(i));
        places[i]->forEachPoint([&](GraphicCoordinate const& point, int list) {
            FloatPoint shown = isWay ? frames.vectorToDrawing(point) : frames.pointToDrawing(point);
            if (isWay)
                shown = {first.x + shown.x, first.y + shown.y};
            if (number == 0)
                first = shown;
            const int last = isLine ? PartCountOf(point) - 1 : 0;
            visit({number++, list, character + last, shown});
            character += last + (isLine ? 2 : 1);
        });
    }
}

std::vector<SelectedElement> SelectedElements(Selection const& selection)
{
    if (selection.type != GraphicsBoxRange || !selection.root)
        return {};
    Gatherer gatherer(selection.segments);
    gatherer.visit(*selection.root, 0);
    return std::move(gatherer.found);
}

SelectionSegments SegmentsForTool(Selection const& selection, GraphicsTool tool)
{
    const std::vector<SelectedElement> elements = SelectedElements(selection);
    if (elements.empty() || !IsSelectingTool(tool))
        return selection.segments;
    SelectionSegments segments;
    segments.clear();
    for (auto const& [element, position, chosen] : elements) {
        const bool hasPoints = element->childCount() == 0 && !element->places().empty();
        if (tool == GraphicsTool::Select || !hasPoints) {
            segments.include(position, position + element->characterCount);
            continue;
        }
        CoordinateFrames frames;
        BoxComputeRootOffset(element, frames);
        ForEachElementPoint(*element, frames, [&, start = position](ElementPoint const& point) {
            segments.include(start + point.character, start + point.character + 1);
        });
    }
    return segments;
}

Rect RectOfElement(GraphicElement const& element)
{
    CoordinateFrames frames;
    BoxComputeRootOffset(&element, frames);
    return frames.rectToDrawing(element.boundingRect());
}

namespace {

class FrameSearch
{
public:
    FrameSearch(Rect const& frame, SelectionSegments const& before) : frame(frame), before(before)
    {
        found.clear();
    }

    void visit(Box const& box, int position)
    {
        const int end = position + box.characterCount;
        GraphicElement const* const element = AsGraphicElement(&box);
        const bool isUnit =
            element && (!element->places().empty() || box.is(BoxTypeNumber::GraphicsGroupBox));
        const bool isOpen = before.isStrictlyWithin(position, end);
        if (isUnit && !isOpen) {
            const Rect rect = RectOfElement(*element);
            if (frame.left <= rect.left && rect.right <= frame.right && frame.top <= rect.top &&
                rect.bottom <= frame.bottom)
                found.include(position, end);
            return;
        }
        if (isUnit && box.childCount() == 0) {
            CoordinateFrames frames;
            BoxComputeRootOffset(element, frames);
            ForEachElementPoint(*element, frames, [&](ElementPoint const& point) {
                const int place = position + point.character;
                if (frame.contains({PointsToFixCoord(point.shown.x), PointsToFixCoord(point.shown.y)}))
                    found.include(place, place + 1);
            });
            return;
        }
        std::vector<ChildOffsets> offsets(std::size_t(box.childCount()));
        box.childOffsets(offsets);
        for (int i = 0; i < box.childCount(); ++i)
            if (Box const* const child = box.child(i))
                visit(*child, position + offsets[std::size_t(i)].characters);
    }

    SelectionSegments found;

private:
    Rect const frame;
    SelectionSegments const& before;
};

}

SelectionSegments ElementsInFrame(GraphicRoot const& graphic, Rect const& frame, Selection const& before)
{
    FrameSearch search(frame, before.segments);
    const int start = graphic.characterOffsetInAncestor(before.root);
    for (int i = 0; i < graphic.childCount(); ++i) {
        Box const& part = *graphic.child(i);
        if (i == 0 || part.is(BoxTypeNumber::PrologBox) || part.is(BoxTypeNumber::EpilogBox))
            search.visit(part, start + graphic.characterOffsetToChild(i));
    }
    return std::move(search.found);
}

// Single dots keep their size.
static bool hasExtent(GraphicElement const& element)
{
    int points = 0;
    for (CoordinateArray const* const places : element.places())
        for (int list = 0; list < places->listCount(); ++list)
            points += places->pointCount(list);
    return points > 1;
}

Rect HandlesAround(Rect frame)
{
    constexpr FixCoord side = 6 * FixCoordsPerPoint;
    InsetRect(frame, -side, -side);
    return frame;
}

std::optional<Rect> FrameOfElements(Selection const& selection)
{
    constexpr FixCoord least = 6 * FixCoordsPerPoint;
    Rect frame = InvertedRect;
    bool isAnyStretched = false;
    for (SelectedElement const& each : SelectedElements(selection)) {
        if (!each.chosen.empty())
            return std::nullopt;
        frame.unionWith(RectOfElement(*each.element));
        isAnyStretched |= hasExtent(*each.element);
    }
    if (!isAnyStretched || std::max(frame.width(), frame.height()) < least)
        return std::nullopt;
    return frame;
}
