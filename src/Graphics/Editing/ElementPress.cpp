#include "Graphics/Editing/ElementPress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Editing/GraphicHandles.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/Coordinates/MovedCoordinates.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/GraphicRoot.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

// Which lengths change with the places.
enum class ChangedLengths
{
    All,
    NotOfTexts,
    InPlot // points and parts of the picture say the same in any graphic
};

bool isInPlot(CoordinateArray const& length)
{
    const std::optional<GraphicCoordinate> first = length.firstPoint();
    return !first || first->parts == 0 || first->has(CoordinatePart::Plain);
}

// The angles of an arc as they were at the click.
class PressedAngles
{
public:
    explicit PressedAngles(EvaluatedArgument const* angles)
    {
        if (!angles || !angles->value() || !angles->value()->isVector(2) ||
            angles->written()->containsDynamic())
            return;
        written = ExprRef(angles->written());
        start = angles->value()->partReal(1);
        end = angles->value()->partReal(2);
    }

    // Null where nothing is to be written. A mirror image begins where the arc ended.
    ExprRef mappedBy(Transform2D const& map) const
    {
        constexpr double half = std::numbers::pi;
        if (!written || (map.a > 0 && map.d > 0))
            return written;
        if (map.a < 0 && map.d < 0)
            return MakeListExpr({start + half, end + half});
        return map.d < 0 ? MakeListExpr({-end, -start}) : MakeListExpr({half - end, half - start});
    }

private:
    ExprRef written;
    double start = 0, end = 0;
};

// An element as it was at the click.
class PressedElement
{
public:
    PressedElement(SelectedElement const& selected, std::shared_ptr<CoordinateFrames const> frames,
                   ChangedLengths lengths)
        : place(*selected.element), frames(std::move(frames)), angles(selected.element->angles())
    {
        motion.chosen = selected.chosen;
        int i = 0;
        for (CoordinateArray const* const array : selected.element->places()) {
            const bool isWay = selected.element->isWay(i++);
            const bool isKept = isWay && lengths == ChangedLengths::InPlot && !isInPlot(*array);
            if (lengths != ChangedLengths::NotOfTexts || !isWay || !selected.element->isText())
                parts.push_back({array->written(), array->value() ? array->value() : array->written(), isWay,
                                 isKept || array->isShared()});
        }
        ForEachElementPoint(*selected.element, *this->frames, [this](ElementPoint const& point) {
            if (point.number < 2)
                firstPoints[point.number] = point.shown;
        });
    }

    bool canMove()
    {
        std::vector<MovedVariable> variables;
        return !parts.empty() && !movedBy({}, variables).empty();
    }
    bool isVariable() const
    {
        return std::ranges::all_of(parts, [](Part const& part) { return part.written->hasHead("Dynamic"); });
    }

    // False when it is not there any more.
    bool move(Box& root, Transform2D const& map)
    {
        auto* const element = static_cast<GraphicElement*>(place.findIn(root));
        if (!element)
            return false;
        std::vector<MovedVariable> variables;
        const std::vector<ExprRef> places = movedBy(map, variables);
        if (places.size() == parts.size() && !isWritten(places, *element)) {
            element->setPlaces(places);
            if (ExprRef mapped = angles.mappedBy(map))
                element->setAngles(std::move(mapped));
            if (Box* const graphic = FindEnclosingGraphic(element))
                static_cast<GraphicRoot*>(graphic)->keepEdit(*element);
        }
        element->invalidateFormat();
        SetMovedVariables(*element, variables);
        return true;
    }

private:
    struct Part
    {
        ExprRef written, value;
        bool isWay, isKept;
    };

    // As where only variables change.
    static bool isWritten(std::vector<ExprRef> const& places, GraphicElement const& element)
    {
        return std::ranges::equal(places, element.places(), {}, &ExprRef::get, &CoordinateArray::written);
    }

    std::vector<ExprRef> movedBy(Transform2D const& map, std::vector<MovedVariable>& variables)
    {
        motion.map = map;
        MovedCoordinates coordinates(frames->frame());
        std::vector<ExprRef> places;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            Part const& part = parts[i];
            places.push_back(part.isKept  ? part.written
                             : part.isWay ? coordinates.lengthen(*part.written, *part.value, wayMore())
                                          : coordinates.move(*part.written, *part.value, motion, i));
            if (!places.back())
                return {};
        }
        variables = coordinates.variables();
        return places;
    }
    // A way reaches from the first point to the second.
    FloatPoint wayMore() const
    {
        const auto wayOf = [this](std::size_t point) {
            return motion.moves(point) ? motion.wayOf(firstPoints[point]) : FloatPoint();
        };
        return {wayOf(1).x - wayOf(0).x, wayOf(1).y - wayOf(0).y};
    }

    BoxPlace const place;
    std::shared_ptr<CoordinateFrames const> const frames;
    PressedAngles const angles;
    std::vector<Part> parts;
    PointMotion motion;
    FloatPoint firstPoints[2];
};

void gatherNumbers(ExprObject const& written, std::vector<int>& numbers)
{
    if (written.isMachineInteger())
        numbers.push_back(written.integerValue());
    for (int i = 1; (written.isList() || written.isPackedArray()) && i <= written.length(); ++i)
        gatherNumbers(*ExprRef(written.part(i)), numbers);
}

// Elements that share points of a complex move those, and what they have themselves. What several of them
// have chosen moves once.
std::vector<SelectedElement> withSharedPoints(std::vector<SelectedElement> const& selected)
{
    std::vector<SelectedElement> elements;
    for (SelectedElement const& each : selected) {
        const std::vector<CoordinateArray const*> places = each.element->places();
        Box* const around = each.element->parent->findAncestorOfType(BoxTypeNumber::GraphicsComplexBox);
        const bool isSharing = around && std::ranges::any_of(places, &CoordinateArray::isShared);
        if (!isSharing || !std::ranges::all_of(places, &CoordinateArray::isShared))
            elements.push_back(each);
        if (!isSharing)
            continue;
        auto* const complex = static_cast<GraphicElement*>(around);
        auto known = std::ranges::find(elements, complex, &SelectedElement::element);
        if (known == elements.end()) {
            const int count = complex->places().front()->pointCount(0);
            known = elements.insert(known, {complex, 0, std::vector<bool>(std::size_t(count))});
        }
        std::size_t first = 0;
        for (CoordinateArray const* const place : places) {
            std::vector<int> numbers; // a radius, or a corner given by itself, has none
            if (place->isShared())
                gatherNumbers(*place->written(), numbers);
            for (std::size_t i = 0; i < numbers.size(); ++i)
                if (each.chosen.empty() || (first + i < each.chosen.size() && each.chosen[first + i]))
                    known->chosen[std::size_t(numbers[i] - 1)] = true;
            first += std::size_t(place->start(place->listCount()));
        }
    }
    return elements;
}

class ElementsPress : public GraphicsPress
{
public:
    explicit ElementsPress(std::vector<SelectedElement> const& selected)
        : ElementsPress(selected, selected.size() == 1 ? ChangedLengths::All : ChangedLengths::NotOfTexts)
    {}
    ElementsPress(std::vector<SelectedElement> const& selected, ChangedLengths lengths)
        : graphic(*FindEnclosingGraphic(selected.front().element))
    {
        std::shared_ptr<CoordinateFrames const> frames;
        Box const* around = nullptr; // neighbours share it
        for (SelectedElement const& each : withSharedPoints(selected)) {
            if (std::exchange(around, each.element->parent) != each.element->parent) {
                auto own = std::make_shared<CoordinateFrames>();
                BoxComputeRootOffset(each.element, *own);
                frames = std::move(own);
            }
            PressedElement pressed(each, frames, lengths);
            if (pressed.canMove())
                elements.push_back(std::move(pressed));
        }
    }

    bool canMove() const { return !elements.empty(); }

    // Variables are none of the document.
    bool isAdjustment() const override { return std::ranges::all_of(elements, &PressedElement::isVariable); }
    bool dragTo(Box& root, GraphicsDrag const& drag) override
    {
        const Transform2D map = mapOf(drag);
        for (PressedElement& element : elements)
            if (!element.move(root, map))
                return false;
        holdStill(root, true);
        return true;
    }
    void end(Box& root) override { holdStill(root, false); }

protected:
    virtual Transform2D mapOf(GraphicsDrag const& drag) const = 0;

private:
    // The plot would run away from the mouse.
    void holdStill(Box& root, bool isHeld) const
    {
        if (Box* const box = graphic.findIn(root))
            static_cast<GraphicRoot&>(*box).holdRange(isHeld);
    }

    BoxPlace const graphic;
    std::vector<PressedElement> elements;
};

FloatPoint wayOf(GraphicsDrag const& drag)
{
    return {FixCoordToPoints(drag.now.x - drag.start.x), FixCoordToPoints(drag.now.y - drag.start.y)};
}

class MovePress final : public ElementsPress
{
public:
    explicit MovePress(std::vector<SelectedElement> const& selected)
        : ElementsPress(selected), lines(linesFor(selected))
    {}

private:
    Transform2D mapOf(GraphicsDrag const& drag) const override
    {
        FloatPoint way = wayOf(drag);
        if (drag.isConstrained)
            way = alongNearestLine(way);
        return {1, 0, 0, 1, way.x, way.y};
    }

    FloatPoint alongNearestLine(FloatPoint const& way) const
    {
        FloatPoint nearest;
        double furthest = -1;
        for (FloatPoint const& line : lines) {
            const double along = way.x * line.x + way.y * line.y;
            if (std::abs(along) > furthest) {
                furthest = std::abs(along);
                nearest = {along * line.x, along * line.y};
            }
        }
        return nearest;
    }

    // The directions in which Shift lets them move.
    static std::vector<FloatPoint> linesFor(std::vector<SelectedElement> const& selected)
    {
        static std::vector<FloatPoint> const axes = {{1, 0}, {0, 1}};
        std::vector<bool> const& chosen = selected.front().chosen;
        if (selected.size() != 1 || std::ranges::count(chosen, true) != 1)
            return axes;
        CoordinateFrames frames;
        GraphicElement const& element = *selected.front().element;
        BoxComputeRootOffset(&element, frames);
        std::vector<ElementPoint> points;
        ForEachElementPoint(element, frames, [&](ElementPoint const& point) { points.push_back(point); });
        const std::size_t moved = std::size_t(std::ranges::find(chosen, true) - chosen.begin());
        const bool isLine = element.places().size() == 1;
        std::vector<FloatPoint> lines;
        for (const std::size_t next : {moved - 1, moved + 1}) {
            if (next >= points.size() || (isLine && points[next].list != points[moved].list))
                continue;
            const FloatPoint way = {points[next].shown.x - points[moved].shown.x,
                                    points[next].shown.y - points[moved].shown.y};
            const double length = std::hypot(way.x, way.y);
            if (length > 0)
                lines.push_back({way.x / length, way.y / length});
        }
        return lines.empty() ? axes : lines;
    }

    std::vector<FloatPoint> const lines; // of length 1
};

class LocatorPress final : public ElementsPress
{
public:
    LocatorPress(std::vector<SelectedElement> const& selected, std::optional<Rect> const& region)
        : ElementsPress(selected), region(region ? RectToFloatRect(*region) : FloatRect()),
          isBounded(region && !region->isEmpty())
    {
        CoordinateFrames frames;
        GraphicElement const& element = *selected.front().element;
        BoxComputeRootOffset(&element, frames);
        ForEachElementPoint(element, frames, [this](ElementPoint const& point) { place = point.shown; });
    }

    bool isAdjustment() const override { return true; }

private:
    Transform2D mapOf(GraphicsDrag const& drag) const override
    {
        FloatPoint way = wayOf(drag);
        if (isBounded) {
            way.x = std::clamp(place.x + way.x, region.left, region.right) - place.x;
            way.y = std::clamp(place.y + way.y, region.top, region.bottom) - place.y;
        }
        return {1, 0, 0, 1, way.x, way.y};
    }

    FloatRect const region;
    bool const isBounded;
    FloatPoint place; // at the click
};

FloatPoint middleOf(FloatRect const& rect)
{
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

// Far away they have no coordinates of drawing. Lengths that are the same in any graphic take no part.
FloatRect rectAround(std::vector<SelectedElement> const& elements)
{
    constexpr double far = std::numeric_limits<double>::infinity();
    FloatRect around = {.left = far, .right = -far, .bottom = -far, .top = far};
    for (SelectedElement const& each : elements) {
        CoordinateFrames frames;
        BoxComputeRootOffset(each.element, frames);
        const std::vector<CoordinateArray const*> places = each.element->places();
        FloatPoint first;
        ForEachElementPoint(*each.element, frames, [&](ElementPoint const& point) {
            if (point.number == 0)
                first = point.shown;
            const bool isWay = places.size() > 1 && each.element->isWay(point.number);
            if (isWay && !isInPlot(*places[std::size_t(point.number)]))
                return;
            // A radius reaches to both sides, and half of a picture.
            const double part = each.element->is(BoxTypeNumber::InsetBox) ? 0.5 : 1;
            const double x = isWay ? part * std::abs(point.shown.x - first.x) : 0;
            const double y = isWay ? part * std::abs(point.shown.y - first.y) : 0;
            const FloatPoint middle = isWay ? first : point.shown;
            around = {.left = std::min(around.left, middle.x - x),
                      .right = std::max(around.right, middle.x + x),
                      .bottom = std::max(around.bottom, middle.y + y),
                      .top = std::min(around.top, middle.y - y)};
        });
    }
    return around;
}

class RegionPress final : public ElementsPress
{
public:
    RegionPress(std::vector<SelectedElement> const& selected, FloatRect const& from, FloatRect const& region,
                std::optional<FloatPoint> const& stretch)
        : ElementsPress(selected, ChangedLengths::InPlot), from(from), region(region), stretch(stretch)
    {}

private:
    Transform2D mapOf(GraphicsDrag const&) const override
    {
        const auto fitting = [](double length, double most) { return length > most ? most / length : 1; };
        const double width = region.right - region.left, height = region.bottom - region.top;
        const FloatPoint wanted = stretch.value_or(FloatPoint{1, 1});
        double x = fitting((from.right - from.left) * wanted.x, width);
        double y = fitting((from.bottom - from.top) * wanted.y, height);
        if (stretch)
            x = y = std::min(x, y);
        x *= wanted.x, y *= wanted.y;
        const FloatPoint middle = middleOf(from), there = middleOf(region);
        return {x, 0, 0, y, there.x - x * middle.x, there.y - y * middle.y};
    }

    FloatRect const from, region;
    std::optional<FloatPoint> const stretch;
};

class StretchPress final : public ElementsPress
{
public:
    StretchPress(std::vector<SelectedElement> const& selected, Rect const& frame, RectHandle handle)
        : ElementsPress(selected), side(SideOfHandle(handle)), frame(RectToFloatRect(frame))
    {}

private:
    // The opposite side stays where it is.
    Transform2D mapOf(GraphicsDrag const& drag) const override
    {
        const FloatPoint way = wayOf(drag);
        const double width = frame.right - frame.left, height = frame.bottom - frame.top;
        const auto factor = [](int direction, double length, double more) {
            return direction == 0 || length <= 0 ? 1 : (length + direction * more) / length;
        };
        double x = factor(side.x, width, way.x), y = factor(side.y, height, way.y);
        if (drag.isConstrained) {
            const bool followsX = side.y == 0 || (side.x != 0 && std::abs(x - 1) > std::abs(y - 1));
            x = y = followsX ? x : y;
        }
        // An element without extent could not be stretched again.
        constexpr double least = 0.01;
        const auto apart = [](double scale) {
            return std::abs(scale) < least ? std::copysign(least, scale) : scale;
        };
        const double fixedX = side.x < 0   ? frame.right
                              : side.x > 0 ? frame.left
                                           : (frame.left + frame.right) / 2;
        const double fixedY = side.y < 0   ? frame.bottom
                              : side.y > 0 ? frame.top
                                           : (frame.top + frame.bottom) / 2;
        x = apart(x), y = apart(y);
        return {x, 0, 0, y, fixedX * (1 - x), fixedY * (1 - y)};
    }

    Point const side; // of the handle
    FloatRect const frame;
};

template <class Press, class... More>
std::unique_ptr<GraphicsPress> makePress(std::vector<SelectedElement> const& elements, More const&... more)
{
    if (elements.empty())
        return nullptr;
    auto press = std::make_unique<Press>(elements, more...);
    return press->canMove() ? std::move(press) : nullptr;
}

}

std::unique_ptr<GraphicsPress> PressElements(std::vector<SelectedElement> const& elements)
{
    return makePress<MovePress>(elements);
}

bool LieInRegion(std::vector<SelectedElement> const& elements, Rect const& region)
{
    const FloatPoint middle = middleOf(rectAround(elements));
    const FloatRect there = RectToFloatRect(region);
    return middle.x >= there.left && middle.x <= there.right && middle.y >= there.top &&
           middle.y <= there.bottom;
}

std::unique_ptr<GraphicsPress> PressIntoRegion(std::vector<SelectedElement> const& elements,
                                               Rect const& region, std::optional<FloatPoint> const& stretch)
{
    const FloatRect from = rectAround(elements);
    const FloatPoint middle = middleOf(from);
    return std::isfinite(middle.x) && std::isfinite(middle.y)
               ? makePress<RegionPress>(elements, from, RectToFloatRect(region), stretch)
               : nullptr;
}

std::unique_ptr<GraphicsPress> PressLocator(GraphicElement& locator, std::optional<Rect> const& region)
{
    return makePress<LocatorPress>({{&locator, 0, {}}}, region);
}

std::unique_ptr<GraphicsPress> PressElementHandle(std::vector<SelectedElement> const& elements,
                                                  Rect const& frame, RectHandle handle)
{
    return makePress<StretchPress>(elements, frame, handle);
}
