#include "Cells/Typeset/GraphicsClicks.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/Pictures/PictureCoordinates.h"
#include "Cells/Typeset/AdjustGraphic.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/ContentOverlay.h"
#include "Cells/Typeset/CoordinatesTool.h"
#include "Cells/Typeset/DrawingTools.h"
#include "Drawing/Graphics.h"
#include "Editing/GraphicHandles.h"
#include "Editing/Undo.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/Editing/AxisPress.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/Editing/ElementPress.h"
#include "Graphics/Editing/GraphicsPoint.h"
#include "Graphics/Editing/RangePress.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics/Editing/SizePress.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics2D/GraphicsBox.h"
#include "Graphics2D/LocatorBox.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/ViewPress.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventUtilities.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace {

struct PressUse
{
    bool selects = false, edits = false, sizes = false;
};

// What it moves is found out with the first movement.
class GraphicDrag final : public ReleasedPress
{
public:
    using Begin = std::function<std::unique_ptr<GraphicsPress>(Box& root)>;

    // The box is what an adjustment changes.
    GraphicDrag(Cell& cell, GraphicElement const& adjusted, Point start, Begin begin, PressUse use = {})
        : cell(cell), place(adjusted), start(start), begin(std::move(begin)), use(use)
    {}

    void dragTo(Point point) override { dragTo(point, false); }
    void dragTo(Point point, bool isLast)
    {
        isTakenBack = isTakenBack || TakeQueuedEscape();
        if (cell && begin) {
            cell->notebook().changes().endRun();
            const CellScope scope(*cell);
            BoxDataBox* const root = scope.shown().boxTree();
            press = root ? std::exchange(begin, nullptr)(*root) : nullptr;
        }
        if (!cell || !press)
            return;
        const GraphicsDrag drag = {start, isTakenBack ? start : PointFromOutermostCell(*cell, point),
                                   bool(GetCurrentModifiers() & ShiftKey), isLast};
        if (const ExprRef question = questionFor(drag)) {
            const EvaluationContext context(*cell);
            press->takeAnswer(
                GetEvaluationServices().evaluateAndWait(context, question.get(), CodeAuthor::Document));
            if (!cell)
                return;
        }
        bool isOver = false;
        const auto change = [&](CellContent& content) {
            BoxDataBox* const root = content.boxTree();
            isOver = !root || !press->dragTo(*root, drag);
            return !isOver;
        };
        if (press->isAdjustment())
            AdjustCell(cell, RecordAdjustment(cell, place), change);
        else
            EditCell(cell, UndoType::Moving,
                     [&](CellContent& content, ContentSelection&) { return change(content); });
        if (isOver)
            press.reset();
    }
    void release(Point point) override
    {
        dragTo(point, true);
        if (!cell)
            return;
        cell->notebook().changes().endRun();
        if (!press)
            return;
        const CellScope scope(*cell);
        if (BoxDataBox* const root = scope.shown().boxTree())
            press->end(*root);
        CellChanged(*cell, CellChange::Layout);
    }
    bool selects() const override { return use.selects; }
    bool edits() const override { return use.edits; }
    std::u16string status() const override
    {
        BoxDataBox* const root = cell && use.sizes ? CellScope(*cell).shown().boxTree() : nullptr;
        Box const* const graphic = root ? place.findIn(*root) : nullptr;
        if (!graphic)
            return {};
        const MessageArgument size[] = {FixCoordToPoints(graphic->width),
                                        FixCoordToPoints(graphic->ascent + graphic->descent)};
        return std::u16string(
            String(FormatMessageText(GetTextResourceString(TextResource::sizeReadOut), size)).view());
    }

private:
    ExprRef questionFor(GraphicsDrag const& drag)
    {
        const CellScope scope(*cell);
        BoxDataBox* const root = scope.shown().boxTree();
        return root ? press->question(*root, drag) : nullptr;
    }

    LiveRef<Cell> const cell;
    BoxPlace const place;
    Point const start;
    Begin begin;                          // null once it has begun
    std::unique_ptr<GraphicsPress> press; // null when it is over
    bool isTakenBack = false;             // by Escape: from then on all is as it was at the click
    PressUse const use;
};

// Selects what lies in a frame that is drawn out from where nothing is.
class FrameDrag final : public ReleasedPress
{
public:
    FrameDrag(Cell& cell, GraphicsBox const& graphic, Point start, bool isDoubleClick, bool isExtending)
        : cell(cell), place(graphic), start(start), now(start), isDoubleClick(isDoubleClick),
          isExtending(isExtending), overlay(cell, [this](Graphics& graphics) {
              graphics.highlightFrame(RectFromCorners(this->start, now));
          })
    {}

    void dragTo(Point point) override
    {
        Selection* const selection = cell ? SelectionInBoxes(cell->notebook().selection) : nullptr;
        if (!selection)
            return;
        now = PointFromOutermostCell(*cell, point);
        const CellScope scope(*cell);
        Box* const graphic = place.findIn(*selection->root);
        if (!graphic)
            return;
        if (!before) {
            before = selection->segments;
            wasInGraphic = selection->isInsideGraphics();
        }
        Selection next = *selection; // its boxes may be others than at the click
        next.segments = *before;
        SelectionSegments found =
            ElementsInFrame(static_cast<GraphicsBox&>(*graphic), RectFromCorners(start, now), next);
        if (isExtending && wasInGraphic)
            found.toggle(*before);
        next.segments = std::move(found);
        next.type = GraphicsBoxRange;
        if (next.segmentCount() == 0)
            next.selectBox(graphic, false);
        else
            next.restructureAndCompute(RetryNearest);
        *selection = std::move(next);
        overlay.changed();
    }
    void release(Point point) override
    {
        if (!before && isReshaping())
            SetGraphicsTool(Tools2D, GraphicsTool::Select, false);
        dragTo(point);
    }
    // They leave the graphic selected, and with Shift its elements.
    bool takesClicks() const override { return isDoubleClick || isExtending || isReshaping(); }

private:
    static bool isReshaping() { return CurrentGraphicsTool(Tools2D) == GraphicsTool::Reshape; }

    LiveRef<Cell> const cell;
    BoxPlace const place;
    Point const start;
    Point now;
    bool const isDoubleClick, isExtending;
    std::optional<SelectionSegments> before;
    bool wasInGraphic = false;
    ContentOverlay const overlay;
};

SizeChange sizeChangeFor(unsigned modifiers)
{
    return modifiers & AltKey    ? SizeChange::Margins
           : modifiers & CtrlKey ? SizeChange::Range
                                 : SizeChange::Picture;
}

Selection const* selectionIn(Box const& root)
{
    Notebook* const notebook = Place::current().notebook;
    Selection const* const selected = notebook ? SelectionInBoxes(notebook->selection) : nullptr;
    return selected && selected->root == &root ? selected : nullptr;
}

// What the pointer can take hold of.
struct PointedPart
{
    enum Part
    {
        Nothing,
        Locator,
        GraphicHandle,
        GraphicFrame,
        ElementHandle,
        Element,
        Axis,
        EmptyPlace, // in a graphic whose elements can be selected
        Drawing,    // anywhere, with a tool that draws
        Coordinates,
        Range,
        View
    };
    Part part = Nothing;
    GraphicElement* box = nullptr; // the graphic, or the locator
    RectHandle handle = {};
    bool isSelected = false; // the element
};

bool isOnFrame(Rect const& rect, Point point)
{
    constexpr FixCoord nearby = 2 * FixCoordsPerPoint;
    Rect outside = rect, inside = rect;
    InsetRect(outside, -nearby, -nearby);
    InsetRect(inside, nearby, nearby);
    return outside.contains(point) && !inside.contains(point);
}

LocatorBox* locatorAt(Box const& root, Point point)
{
    Box* const box = const_cast<Box*>(root.boxAtPoint(point));
    auto* const locator = dynamic_cast<LocatorBox*>(box);
    return locator && locator->isEnabled() ? locator : nullptr;
}

// Texts in a graphic take clicks themselves, once the caret is in them.
bool isInText(Selection const& selected, Box const& element)
{
    const int start = element.characterOffsetInAncestor(selected.root);
    return element.childCount() > 0 && selected.type != GraphicsBoxRange &&
           selected.segments.isStrictlyWithin(start, start + element.characterCount);
}

// One in space that is shown within another graphic turns as anywhere else.
GraphicRoot* viewWithin(Box& box, Point point)
{
    if (box.is(BoxTypeNumber::Graphics3DBox)) {
        auto& graphic = static_cast<GraphicRoot&>(box);
        CoordinateFrames frames;
        BoxComputeRootOffset(graphic.child(0), frames);
        const bool isMeant = frames.rectToDrawing(graphic.imageRect()).contains(point) &&
                             !GetCellStyleBool(graphic.resolvedStyle, StyleOption::Deployed);
        return isMeant ? &graphic : nullptr;
    }
    for (BoxSlot const& child : box.children())
        if (GraphicRoot* const found = child ? viewWithin(*child, point) : nullptr)
            return found;
    return nullptr;
}

// The graphic in which a drawing tool draws there; null without one.
GraphicsBox* drawnGraphicAt(Box& root, Point point)
{
    auto* const plane = IsDrawingTool(CurrentGraphicsTool(Tools2D))
                            ? dynamic_cast<GraphicsBox*>(GraphicsAt(root, point).graphic)
                            : nullptr;
    const bool takesTools =
        plane && plane->takesTools() && !GetCellStyleBool(plane->resolvedStyle, StyleOption::Deployed);
    return takesTools ? plane : nullptr;
}

// Small elements, too, can be taken hold of between their handles.
std::optional<RectHandle> elementHandleAt(Selection const& selected, Point point)
{
    const std::optional<Rect> frame = FrameOfElements(selected);
    return frame && !frame->contains(point) ? HandleAt(HandlesAround(*frame), point) : std::nullopt;
}

PointedPart pointedPart(Box& root, Point point)
{
    using enum PointedPart::Part;
    if (GraphicsBox* const drawn = drawnGraphicAt(root, point))
        return {Drawing, drawn};
    if (LocatorBox* const locator = locatorAt(root, point))
        return {Locator, locator};
    Selection const* const selected = selectionIn(root);
    Box* const whole = selected ? SelectedGraphic(*selected) : nullptr;
    if (whole && !GetCellStyleBool(whole->resolvedStyle, StyleOption::Deployed)) {
        if (const std::optional<RectHandle> handle = HandleAt(RectOfBox(*whole), point))
            return {GraphicHandle, static_cast<GraphicRoot*>(whole), *handle};
        if (isOnFrame(RectOfBox(*whole), point))
            return {GraphicFrame, static_cast<GraphicRoot*>(whole)};
    }
    if (const std::optional<RectHandle> handle = selected ? elementHandleAt(*selected, point) : std::nullopt)
        return {ElementHandle, static_cast<GraphicRoot*>(FindEnclosingGraphic(selected->box)), *handle};
    GraphicRoot* const graphic = GraphicsAt(root, point).graphic;
    if (!graphic || GetCellStyleBool(graphic->resolvedStyle, StyleOption::Deployed))
        return {};
    auto* const plane = dynamic_cast<GraphicsBox*>(graphic);
    if (!plane) {
        const bool isEdited = selected && isInText(*selected, *root.boxAtPoint(point));
        return isEdited ? PointedPart() : PointedPart{View, graphic};
    }
    const GraphicsTool tool = CurrentGraphicsTool(Tools2D);
    if (tool == GraphicsTool::GetCoordinates)
        return {Coordinates, plane};
    if (tool == GraphicsTool::ZoomView || tool == GraphicsTool::PanView)
        return {Range, plane};
    Box const* const element = root.boxAtPoint(point);
    if (!selected || !plane->isOpenTo(*selected, plane->characterOffsetInAncestor(&root))) {
        GraphicRoot* const view =
            element->is(BoxTypeNumber::InsetBox) ? viewWithin(*const_cast<Box*>(element), point) : nullptr;
        return view ? PointedPart{View, view} : PointedPart();
    }
    if (element == plane)
        return {AxesAt(*plane, point) ? Axis : EmptyPlace, plane};
    if (isInText(*selected, *element))
        return {};
    const int start = element->characterOffsetInAncestor(&root);
    const bool isSelected = const_cast<Selection*>(selected)->isInsideGraphics() &&
                            selected->segments.contains(start, start + element->characterCount);
    return {Element, plane, {}, isSelected};
}

}

static MouseCursor cursorOfAxes(AxesAtPoint axes)
{
    return axes.across && axes.up ? MouseCursor::SelectObject
           : axes.across          ? MouseCursor::ResizeVertically
                                  : MouseCursor::ResizeHorizontally;
}

std::optional<MouseCursor> CursorInGraphic(Box& root, Point point, unsigned modifiers)
{
    const PointedPart pointed = pointedPart(root, point);
    switch (pointed.part) {
    case PointedPart::Locator:
        return MouseCursor::Arrow;
    case PointedPart::GraphicHandle:
    case PointedPart::ElementHandle:
        return CursorOfHandle(pointed.handle);
    case PointedPart::GraphicFrame:
        return MouseCursor::BoxSelection;
    case PointedPart::Element:
        return MouseCursor::SelectObject;
    case PointedPart::Axis:
        return cursorOfAxes(AxesAt(static_cast<GraphicsBox&>(*pointed.box), point));
    case PointedPart::EmptyPlace:
        return MouseCursor::Arrow;
    case PointedPart::Drawing:
        return CursorOfDrawingTool(CurrentGraphicsTool(Tools2D));
    case PointedPart::Coordinates:
        return modifiers & CtrlKey ? MouseCursor::AddCoordinates : MouseCursor::GetCoordinates;
    case PointedPart::Range:
        return CurrentGraphicsTool(Tools2D) == GraphicsTool::ZoomView ? MouseCursor::Zoom : MouseCursor::Pan;
    case PointedPart::View:
        if (const std::optional<ViewMotion> motion = MotionOfView(modifiers))
            return CursorOverView(static_cast<Graphics3DBox&>(*pointed.box), point, *motion);
        return MouseCursor::Arrow;
    case PointedPart::Nothing:
        break;
    }
    return std::nullopt;
}

Cell* DrawnCellAt(Cell& outer, Point point)
{
    for (Cell* cell = &InnermostCellAt(outer, point); cell; cell = cell->parentCell) {
        const CellScope scope(*cell);
        BoxDataBox* const root = scope.shown().boxTree();
        if (root && drawnGraphicAt(*root, PointFromOutermostCell(*cell, point)))
            return cell;
        if (!cell->isInline())
            break;
    }
    return nullptr;
}

Cell* CellOfHandleAt(Cell const& outer, Point point)
{
    NotebookSelection& selection = outer.notebook().selection;
    Selection* const selected = SelectionInBoxes(selection);
    if (!selected || !selected->isInsideGraphics() || &OutermostCell(*selection.anchorCell) != &outer ||
        IsDrawingTool(CurrentGraphicsTool(Tools2D)))
        return nullptr;
    const Point inCell = PointFromOutermostCell(*selection.anchorCell, point);
    return elementHandleAt(*selected, inCell) ? selection.anchorCell : nullptr;
}

bool IsGraphicAt(Cell& outer, Point point)
{
    Cell& cell = InnermostCellAt(outer, point);
    const CellScope scope(cell);
    BoxDataBox* const root = scope.shown().boxTree();
    return root && GraphicsAt(*root, PointFromOutermostCell(cell, point)).graphic;
}

TextResource ReasonNotToDrawAt(Cell& outer, Point point)
{
    if (!IsDrawingTool(CurrentGraphicsTool(Tools2D)) || DrawnCellAt(outer, point))
        return {};
    if (IsGraphicsType(InnermostCellAt(outer, point).type))
        return TextResource::drawOnPictureInFigure;
    return IsGraphicAt(outer, point) ? TextResource::GEOperationNotPermitted : TextResource();
}

std::unique_ptr<ContentPress> PressGraphic(Cell& outer, Point point, unsigned modifiers, int clickCount)
{
    Cell* const drawnOn = DrawnCellAt(outer, point);
    Cell* const held = drawnOn ? drawnOn : CellOfHandleAt(outer, point);
    Cell& cell = held ? *held : InnermostCellAt(outer, point);
    const CellScope scope(cell);
    BoxDataBox* const root = scope.shown().boxTree();
    const Point start = PointFromOutermostCell(cell, point);
    if (!root)
        return PressPictureCoordinates(cell, start, modifiers);
    PointedPart pointed = pointedPart(*root, start);
    if (pointed.part == PointedPart::Axis && modifiers & ShiftKey)
        pointed.part = PointedPart::EmptyPlace; // it selects further elements
    const bool takesSeveralClicks =
        pointed.part == PointedPart::Element || pointed.part == PointedPart::EmptyPlace ||
        pointed.part == PointedPart::Drawing || pointed.part == PointedPart::Coordinates;
    if (clickCount > 1 && !takesSeveralClicks)
        return nullptr;
    const auto drag = [&](GraphicDrag::Begin begin, PressUse use = {}) {
        return std::make_unique<GraphicDrag>(cell, *pointed.box, start, std::move(begin), use);
    };
    switch (pointed.part) {
    case PointedPart::Locator:
        return drag([place = BoxPlace(*pointed.box)](Box& boxes) {
            auto* const locator = static_cast<LocatorBox*>(place.findIn(boxes));
            return locator ? PressLocator(*locator, locator->region()) : nullptr;
        });
    case PointedPart::GraphicHandle:
        return drag(
            [place = BoxPlace(*pointed.box), handle = pointed.handle,
             change = sizeChangeFor(modifiers)](Box& boxes) {
                Box* const graphic = place.findIn(boxes);
                return graphic ? PressHandle(static_cast<GraphicRoot&>(*graphic), handle, change) : nullptr;
            },
            {.sizes = true});
    case PointedPart::GraphicFrame:
        return drag([place = BoxPlace(*pointed.box)](Box& boxes) {
            Box* const graphic = place.findIn(boxes);
            return graphic ? PressFrame(static_cast<GraphicRoot&>(*graphic)) : nullptr;
        });
    case PointedPart::ElementHandle:
        return drag(
            [handle = pointed.handle](Box& boxes) -> std::unique_ptr<GraphicsPress> {
                Selection const* const selected = selectionIn(boxes);
                const std::optional<Rect> frame = selected ? FrameOfElements(*selected) : std::nullopt;
                return frame ? PressElementHandle(SelectedElements(*selected), *frame, handle) : nullptr;
            },
            {.edits = true});
    case PointedPart::Element:
        return drag(
            [](Box& boxes) {
                Selection const* const selected = selectionIn(boxes);
                return selected ? PressElements(SelectedElements(*selected)) : nullptr;
            },
            {.selects = !pointed.isSelected || clickCount > 1, .edits = true});
    case PointedPart::Axis:
        return drag([place = BoxPlace(*pointed.box), start](Box& boxes) {
            auto* const graphic = static_cast<GraphicsBox*>(place.findIn(boxes));
            return graphic ? PressAxes(*graphic, AxesAt(*graphic, start)) : nullptr;
        });
    case PointedPart::EmptyPlace:
        return std::make_unique<FrameDrag>(cell, static_cast<GraphicsBox&>(*pointed.box), start,
                                           clickCount > 1, modifiers & ShiftKey);
    case PointedPart::Drawing:
        return PressDrawingTool(cell, static_cast<GraphicsBox&>(*pointed.box), start,
                                CurrentGraphicsTool(Tools2D));
    case PointedPart::Coordinates:
        return PressCoordinatesTool(cell, static_cast<GraphicsBox&>(*pointed.box), start, modifiers);
    case PointedPart::Range:
        return drag([place = BoxPlace(*pointed.box)](Box& boxes) {
            const bool zooms = CurrentGraphicsTool(Tools2D) == GraphicsTool::ZoomView;
            Box* const graphic = place.findIn(boxes);
            return graphic ? PressRange(static_cast<GraphicsBox&>(*graphic),
                                        zooms ? RangeMotion::Zoom : RangeMotion::Pan)
                           : nullptr;
        });
    case PointedPart::View: {
        const std::optional<ViewMotion> motion = MotionOfView(modifiers);
        return motion ? drag([place = BoxPlace(*pointed.box), motion](Box& boxes) {
            Box* const graphic = place.findIn(boxes);
            return graphic ? PressView(static_cast<Graphics3DBox&>(*graphic), *motion) : nullptr;
        })
                      : nullptr;
    }
    case PointedPart::Nothing:
        break;
    }
    return nullptr;
}

static Point wayOfNudge(CommandOrOption command)
{
    switch (command) {
    case CommandOrOption::NudgeLeft:
        return {-1, 0};
    case CommandOrOption::NudgeRight:
        return {1, 0};
    case CommandOrOption::NudgeUp:
        return {0, -1};
    case CommandOrOption::NudgeDown:
        return {0, 1};
    default:
        return {};
    }
}

bool NudgeElement(Box& root, Selection& selected, CommandOrOption command, int count)
{
    const Point way = wayOfNudge(command);
    if (way == Point() || !selected.isInsideGraphics())
        return false;
    const auto press = PressElements(SelectedElements(selected));
    if (!press)
        return false;
    const FixCoord distance = count * FixCoordsPerPoint;
    press->dragTo(root, {{}, {way.x * distance, way.y * distance}});
    press->end(root);
    return true;
}

bool TurnSelectedView(Notebook& notebook, CommandOrOption command, int count)
{
    const Point way = wayOfNudge(command);
    Selection const* const selection = way == Point() ? nullptr : SelectionInBoxes(notebook.selection);
    Box const* const selected = selection ? SelectedGraphic(*selection) : nullptr;
    return selected && selected->is(BoxTypeNumber::Graphics3DBox) &&
           AdjustSelectedGraphics(notebook, [&](GraphicRoot& graphic) {
               TurnView(static_cast<Graphics3DBox&>(graphic), {way.x * count, way.y * count});
               return true;
           });
}
