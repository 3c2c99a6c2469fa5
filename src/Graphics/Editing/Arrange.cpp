#include "Graphics/Editing/Arrange.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Writing/GraphicsDirectives.h"
#include "Editing/GraphicHandles.h"
#include "Editing/ReplaceSelection.h"
#include "Editing/Selecting/GraphicsContext.h"
#include "Editing/Selection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/Editing/ElementPress.h"
#include "Graphics/Editing/NewElement.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics/GraphicDecoration.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics2D/InsetBox.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

bool isList(Box const& box)
{
    return box.is(BoxTypeNumber::ListBox) || box.is(BoxTypeNumber::List3DBox);
}

bool isGroup(Box const& box)
{
    return box.is(BoxTypeNumber::GraphicsGroupBox) || box.is(BoxTypeNumber::GraphicsGroup3DBox);
}

bool isTransformation(Box const& box)
{
    return box.is(BoxTypeNumber::GeometricTransformationBox) ||
           box.is(BoxTypeNumber::GeometricTransformation3DBox);
}

bool isComplex(Box const& box)
{
    return box.is(BoxTypeNumber::GraphicsComplexBox) || box.is(BoxTypeNumber::GraphicsComplex3DBox);
}

// The elements and groups that are selected, with their own directives. A list is none of them.
void gatherUnits(Box& box, int position, SelectionSegments const& segments, std::vector<Box*>& units)
{
    const int end = position + box.characterCount;
    const bool isSelected = segments.contains(position, end);
    if (!segments.intersects(position, end) || (isSelected && box.isGraphicsRoot()))
        return;
    if (isSelected && !isList(box) && box.parent && AsGraphicElement(StripPassThroughBoxes(&box))) {
        units.push_back(&box);
        return;
    }
    std::vector<ChildOffsets> offsets(std::size_t(box.childCount()));
    box.childOffsets(offsets);
    for (int i = 0; i < box.childCount(); ++i)
        if (Box* const child = box.child(i))
            gatherUnits(*child, position + offsets[std::size_t(i)].characters, segments, units);
}

std::vector<Box*> selectedUnits(Selection const& selection)
{
    std::vector<Box*> units;
    if (selection.type == GraphicsBoxRange)
        gatherUnits(*selection.root, 0, selection.segments, units);
    return units;
}

// It looks there as it does here.
BoxSlot copyFor(Box const& unit, CellStyle const* styleThere)
{
    BoxSlot copy = unit.clone();
    copy->setNeedsFormatRecursive();
    return unit.inheritedStyle && styleThere
               ? MakeStyleBox(std::move(copy), GraphicsDirectivesBetween(styleThere, unit.inheritedStyle))
               : std::move(copy);
}

// The innermost that turns and stretches the box, or has points for it.
Box const* surroundingsOf(Box const& box)
{
    Box const* around = box.parent;
    while (around && !around->isGraphicsRoot() && !isTransformation(*around) && !isComplex(*around))
        around = around->parent;
    return around && !around->isGraphicsRoot() ? around : nullptr;
}

BoxSlot copyWithin(Box const* surroundings, BoxSlot content)
{
    for (Box const* box = surroundings; box; box = surroundingsOf(*box)) {
        BoxSlot around = box->clone();
        around->setChild(0, std::move(content));
        content = std::move(around);
    }
    return content;
}

// A transformation of nothing else goes along.
void includeTransformations(Selection& selection)
{
    Box const* last = nullptr; // neighbours share it
    for (Box const* const unit : selectedUnits(selection)) {
        Box const* box = surroundingsOf(*unit);
        if (std::exchange(last, box) == box)
            continue;
        for (; box && isTransformation(*box); box = surroundingsOf(*box)) {
            const int start = box->characterOffsetInAncestor(selection.root);
            const int content = start + box->characterOffsetToChild(0);
            if (!selection.segments.contains(content, content + box->child(0)->characterCount))
                break;
            selection.segments.include(start, start + box->characterCount);
        }
    }
}

BoxSlot putTogether(std::vector<Box*> const& units, std::vector<BoxSlot> copies)
{
    const bool isInPlane = units.front()->resolvedContext() != BoxContext::Graphics3D;
    return copies.size() == 1
               ? std::move(copies.front())
               : CreateBox(isInPlane ? BoxTypeNumber::ListBox : BoxTypeNumber::List3DBox, copies);
}

}

bool GroupElements(Selection& selection)
{
    const std::vector<Box*> units = selectedUnits(selection);
    if (units.empty() || (units.size() == 1 && isGroup(*StripPassThroughBoxes(units.front()))))
        return false;
    const bool isInPlane = units.front()->resolvedContext() != BoxContext::Graphics3D;
    std::vector<BoxSlot> copies;
    for (Box const* const unit : units)
        copies.push_back(copyFor(*unit, units.back()->inheritedStyle));
    BoxSlot content = putTogether(units, std::move(copies));
    BoxSlot group = CreateBoxAround(
        isInPlane ? BoxTypeNumber::GraphicsGroupBox : BoxTypeNumber::GraphicsGroup3DBox, std::move(content));
    const int length = group->characterCount;
    return ReplaceSelectionOnScreen(selection, std::move(group), -length, 0);
}

bool UngroupElements(Selection& selection)
{
    std::vector<Box*> contents;
    for (Box* const unit : selectedUnits(selection)) {
        Box* const group = StripPassThroughBoxes(unit);
        if (!isGroup(*group))
            continue;
        Box* const parent = group->parent;
        BoxSlot content = group->child(0)->clone();
        content->setNeedsFormatRecursive();
        contents.push_back(content.get());
        SwitchOutBox(*group->slot(), std::move(content));
        BoxChildrenChanged(parent);
        static_cast<GraphicRoot*>(FindEnclosingGraphic(parent))->keepEdit(*contents.back());
    }
    if (contents.empty())
        return false;
    selection.clearSegments();
    selection.box = nullptr;
    for (Box const* const content : contents) {
        const int start = content->characterOffsetInAncestor(selection.root);
        selection.segments.include(start, start + content->characterCount);
    }
    return true;
}

static Box const* childAround(Box const& inner, Box const& parent)
{
    Box const* child = &inner;
    while (child->parent != &parent)
        child = child->parent;
    return child;
}

bool MoveElements(Selection& selection, bool isToFront)
{
    Selection whole = selection;
    includeTransformations(whole);
    const std::vector<Box*> units = selectedUnits(whole);
    Box* const container = const_cast<Box*>(EnclosingGraphicsContainer(whole));
    if (units.empty() || !container || !container->child(0))
        return false;
    // A prolog or an epilog has an order of its own.
    const int layer = container->childIndex(childAround(*units.front(), *container));
    Box const* const content = container->child(layer);
    const int start = content->characterOffsetInAncestor(selection.root);
    if (whole.segments.contains(start, start + content->characterCount))
        return false; // there is nothing else
    std::vector<BoxSlot> copies;
    for (Box const* const unit : units)
        copies.push_back(copyFor(*unit, content->resolvedStyle));
    const BoxPlace place(*container);
    selection = std::move(whole);
    ReplaceSelection(selection, nullptr);
    Box* const changed = place.findIn(*selection.root);
    if (!changed)
        return true;
    const int front = changed->characterOffsetToChild(layer), before = changed->child(layer)->characterCount;
    int at = isToFront ? front + before : front;
    for (BoxSlot& copy : copies) {
        const int length = changed->characterCount;
        CharacterRange behind;
        changed->replace(*changed->slot(), at, at, copy, behind, nullptr);
        at += changed->characterCount - length;
    }
    changed->invalidateFormat();
    const int offset = changed->characterOffsetInAncestor(selection.root) + front;
    const int added = changed->child(layer)->characterCount - before;
    const int first = offset + (isToFront ? before : 0);
    selection.setSegment(first, first + added);
    selection.box = nullptr;
    return true;
}

BoxSlot CopyOfElements(Selection const& selection)
{
    std::vector<Box*> units = selectedUnits(selection);
    // One of which only points are selected goes along whole.
    if (units.empty())
        for (SelectedElement const& each : SelectedElements(selection))
            units.push_back(each.element);
    if (units.empty())
        return nullptr;
    Box const* graphic = units.front();
    while (graphic->parent && !graphic->isGraphicsRoot())
        graphic = graphic->parent;
    CellStyle const* const style = graphic->isGraphicsRoot() ? graphic->child(0)->inheritedStyle : nullptr;
    std::vector<BoxSlot> copies;
    for (auto unit = units.begin(); unit != units.end();) {
        Box const* const surroundings = surroundingsOf(**unit);
        std::vector<BoxSlot> inside;
        for (; unit != units.end() && surroundingsOf(**unit) == surroundings; ++unit)
            inside.push_back(copyFor(**unit, style));
        copies.push_back(copyWithin(surroundings, putTogether(units, std::move(inside))));
    }
    return putTogether(units, std::move(copies));
}

namespace {

int leastPointsOf(Box const& element)
{
    return element.is(BoxTypeNumber::PointBox) ? 1 : element.is(BoxTypeNumber::PolygonBox) ? 3 : 2;
}

// What was written for each point, without that for the chosen ones. Null when too few points are left for
// any line.
ExprRef withoutChosen(ExprObject const& written, bool isOneList, SelectedElement const& selected)
{
    CoordinateArray const& points = *selected.element->places().front();
    const int least = leastPointsOf(*selected.element);
    const auto keptOf = [&](ExprObject const& list, int line) -> ExprRef {
        const auto chosen = selected.chosen.begin() + points.start(line);
        const int count = points.pointCount(line);
        if (std::count(chosen, chosen + count, false) < least)
            return nullptr;
        std::vector<ExprRef> kept;
        for (int i = 0; i < list.length(); ++i)
            if (i >= count || !chosen[i])
                kept.emplace_back(list.part(i + 1));
        return MakeListExpr(std::span<ExprRef const>(kept));
    };
    if (isOneList)
        return keptOf(written, 0);
    std::vector<ExprRef> lists;
    for (int i = 0; i < std::min(points.listCount(), written.length()); ++i)
        if (ExprRef list = keptOf(*ExprRef(written.part(i + 1)), i))
            lists.push_back(std::move(list));
    return lists.empty() ? nullptr : MakeListExpr(std::span<ExprRef const>(lists));
}

ExprRef withoutPoints(SelectedElement const& selected)
{
    CoordinateArray const& points = *selected.element->places().front();
    ExprObject const& written = *points.written();
    const bool isOneList = points.listCount() == 1 && written.length() == points.pointCount(0) &&
                           !ExprRef(written.part(1))->isListOf(1);
    return withoutChosen(written, isOneList, selected);
}

void removeColors(SelectedElement const& selected)
{
    GraphicElement& element = *selected.element;
    constexpr CommandOrOption vertexColors = CommandOrOption::PolygonBoxOptionsVertexColors;
    OptionValue const* const option = element.optionValues()->option(vertexColors);
    ExprObject const* const colors = option ? option->written() : nullptr;
    if (!colors || !colors->isList() || colors->length() == 0)
        return;
    int lists = 0;
    for (int i = 1; i <= colors->length(); ++i)
        lists += colors->part(i)->isList();
    const int lines = element.places().front()->listCount();
    const bool isOneList = lines == 1 && (colors->length() > 1 || lists == 0);
    if (!isOneList && lists < colors->length())
        return; // they are for no point
    EvaluationContext context(element);
    const ExprRef left = withoutChosen(*colors, isOneList, selected);
    const OptionRule rule = {vertexColors, false, left ? left : ExprRef(Symbol::Automatic)};
    element.setOptionValues(
        element.optionValues()->shared()->optionsFromRules(context, element.optionValues(), {&rule, 1}));
}

}

bool RemovePoints(Selection& selection)
{
    std::vector<SelectedElement> elements = SelectedElements(selection);
    if (std::ranges::all_of(elements, [](SelectedElement const& each) { return each.chosen.empty(); }))
        return false;
    std::vector<Box*> gone;
    for (SelectedElement const& each : elements) {
        const std::vector<CoordinateArray const*> places = each.element->places();
        const bool hasLines = places.size() == 1 && !each.chosen.empty();
        if (hasLines && !places.front()->written()->isList() && !places.front()->written()->isPackedArray())
            continue; // somebody else says them
        const ExprRef left = hasLines ? withoutPoints(each) : nullptr;
        if (!left) {
            gone.push_back(each.element);
            continue;
        }
        removeColors(each);
        each.element->setPlaces({&left, 1});
        BoxChildrenChanged(each.element->parent);
        static_cast<GraphicRoot*>(FindEnclosingGraphic(each.element))->keepEdit(*each.element);
    }
    const int start = elements.front().element->characterOffsetInAncestor(selection.root);
    selection.setSegment(start, start);
    if (gone.empty())
        return true;
    selection.clearSegments();
    for (Box const* const element : gone) {
        const int first = element->characterOffsetInAncestor(selection.root);
        selection.segments.include(first, first + element->characterCount);
    }
    selection.type = GraphicsBoxRange;
    ReplaceSelection(selection, nullptr);
    return true;
}

// That is selected, or that the selection is in.
static Box* graphicAt(Selection& selection)
{
    Box* const selected = SelectedGraphic(selection);
    return selected ? selected : selection.enclosingGraphicsBox();
}

static bool isElementOf(Box const& graphic, Box const& box)
{
    return OwnContext(box) == graphic.type().childContext;
}

// Nothing there can be replaced: whoever begins a figure means to fill it.
static bool isUnfilled(Box const& graphic)
{
    return graphic.is(BoxTypeNumber::GraphicsBox) && isList(*graphic.child(0)) &&
           graphic.child(0)->childCount() == 0;
}

bool TakesElements(Selection& selection, Box const& pasted)
{
    Box const* const graphic = graphicAt(selection);
    return graphic && (selection.isInsideGraphics() || isElementOf(*graphic, pasted) || isUnfilled(*graphic));
}

static GraphicUnits unitsOf(GraphicRoot const& graphic)
{
    const auto shows = [&graphic](BoxTypeNumber part) {
        GraphicDecoration const* const box = graphic.decorationBox(part);
        return box && !box->isEmpty();
    };
    GraphicPlacement const& placed = graphic.placement();
    return {{placed.xScale / placed.magnification, placed.yScale / placed.magnification},
            shows(BoxTypeNumber::AxesBox) || shows(BoxTypeNumber::FrameOptionBox)};
}

std::optional<GraphicUnits> UnitsOfElements(Selection const& selection)
{
    const std::vector<SelectedElement> elements = SelectedElements(selection);
    Box const* const graphic = elements.empty() ? nullptr : FindEnclosingGraphic(elements.front().element);
    return graphic && graphic->is(BoxTypeNumber::GraphicsBox)
               ? std::optional(unitsOf(static_cast<GraphicRoot const&>(*graphic)))
               : std::nullopt;
}

static void layOut(GraphicRoot& graphic, Selection const& selection)
{
    FormatBoxInEnvironment(*graphic.slot(), selection.place, graphic.type().ownContext,
                           graphic.inheritedStyle, nullptr);
}

// Another graphic may have had them at places that this one does not show, or much larger or smaller.
static void bringIntoSight(GraphicRoot& graphic, Selection const& selection,
                           std::optional<GraphicUnits> const& units)
{
    const GraphicUnits here = unitsOf(graphic);
    std::optional<FloatPoint> stretch;
    if (units)
        stretch = {units->length.x / here.length.x, units->length.y / here.length.y};
    const auto isAlike = [](double factor) { return factor > 0.5 && factor < 2; };
    const bool keepsNumbers =
        !units || (units->hasAxes && here.hasAxes) || (isAlike(stretch->x) && isAlike(stretch->y));
    const auto region = [&graphic] {
        CoordinateFrames frames;
        BoxComputeRootOffset(graphic.child(0), frames);
        const auto cornerAt = [&](double PlotInterval::*end) {
            PlotRange const& range = graphic.plotRange();
            const FloatPoint shown = frames.pointToDrawing({.plain = {range[0].*end, range[1].*end}});
            return Point{PointsToFixCoord(shown.x), PointsToFixCoord(shown.y)};
        };
        return RectFromCorners(cornerAt(&PlotInterval::min), cornerAt(&PlotInterval::max));
    };
    const auto areSeen = [&] { return LieInRegion(SelectedElements(selection), region()); };
    if (keepsNumbers && areSeen())
        return;
    graphic.holdRange(!keepsNumbers);
    layOut(graphic, selection); // most plots grow with their content
    if (keepsNumbers && areSeen())
        return;
    if (const auto moved = PressIntoRegion(SelectedElements(selection), region(), stretch)) {
        moved->dragTo(*selection.root, {});
        layOut(graphic, selection);
    }
}

static void keepPicturesInPlot(GraphicRoot& graphic, Selection const& selection)
{
    layOut(graphic, selection);
    for (SelectedElement const& each : SelectedElements(selection))
        if (each.element->is(BoxTypeNumber::InsetBox))
            static_cast<InsetBox*>(each.element)->keepSizeInPlot();
    graphic.invalidateFormat();
}

bool PasteElements(Selection& selection, BoxSlot pasted, std::optional<GraphicUnits> const& units)
{
    Box* const around = graphicAt(selection);
    if (!around || !pasted)
        return false;
    auto& graphic = static_cast<GraphicRoot&>(*around);
    const bool isElement = isElementOf(graphic, *pasted);
    BoxSlot element = ConvertBoxToContext(std::move(pasted), graphic.type().childContext);
    const CharacterRange added = AddElement(graphic, std::move(element));
    const std::optional<Rect> before = FrameOfElements(selection);
    const int start = graphic.characterOffsetInAncestor(selection.root) + added.start;
    selection.setSegment(start, start + added.length);
    selection.box = nullptr;
    if (isElement && graphic.is(BoxTypeNumber::GraphicsBox))
        bringIntoSight(graphic, selection, units);
    else if (graphic.is(BoxTypeNumber::GraphicsBox))
        keepPicturesInPlot(graphic, selection);
    // A copy covers neither what it was made of nor the copy before.
    if (const auto press = isElement ? PressElements(SelectedElements(selection)) : nullptr) {
        constexpr FixCoord beside = 10 * FixCoordsPerPoint;
        Point way = {beside, beside};
        const std::optional<Rect> now = FrameOfElements(selection);
        if (before && now && before->width() == now->width() && before->height() == now->height())
            way = {before->left - now->left + beside, before->top - now->top + beside};
        press->dragTo(*selection.root, {{}, way});
    }
    graphic.holdRange(false);
    return true;
}
