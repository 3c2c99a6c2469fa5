#include "Cells/Typeset/DrawingTools.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/ContentOverlay.h"
#include "Cells/Typeset/GraphicNavigation.h"
#include "Editing/Undo.h"
#include "Foundation/Temporarily.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/Editing/NewElement.h"
#include "Graphics2D/GraphicsBox.h"
#include "Notebook/CellGroups.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/PointerPlace.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventTracker.h"
#include "Platform/EventUtilities.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

using enum GraphicsTool;

FloatPoint toPoints(Point point)
{
    return {FixCoordToPoints(point.x), FixCoordToPoints(point.y)};
}

bool isNear(FloatPoint const& a, FloatPoint const& b)
{
    constexpr double nearby = 4;
    return std::hypot(a.x - b.x, a.y - b.y) <= nearby;
}

// Unless the user wants to draw more of the kind.
void putToolAway()
{
    if (!GetCellStyleBool(GetGlobalCellStyle(), Tools2D.isPersistent))
        PutGraphicsToolAway(Tools2D);
}

// A graphic in a cell, wherever either is by now.
class DrawnGraphic
{
public:
    DrawnGraphic(Cell& cell, GraphicsBox const& graphic) : cell(cell), place(graphic) {}

    // The element is selected then. Its content is a text cell when there is one. False when the graphic has
    // gone, or may not be changed.
    bool add(BoxSlot element, CellOwner text = nullptr, UndoType type = UndoType::Single) const
    {
        if (!cell || !element)
            return false;
        const UndoScope whole(cell->notebook().changes()); // with an empty text that is left for it
        if (!select())
            return false;
        const bool isText = text.get() != nullptr;
        const LiveRef<Cell> inside = text.get();
        Box* const bare = StripPassThroughBoxes(element.get());
        const bool isInset = bare->is(BoxTypeNumber::InsetBox);
        if (isText)
            bare->setChild(0, std::make_unique<CellBox>(MakeEmbeddedCell(std::move(text))));
        int start = 0;
        const bool isAdded = EditCell(cell, type, [&](CellContent& content, ContentSelection& at) {
            Box* const graphic = place.findIn(*content.boxTree());
            if (!graphic)
                return false;
            const CharacterRange added =
                AddElement(static_cast<GraphicsBox&>(*graphic), std::exchange(element, nullptr));
            start = graphic->characterOffsetInAncestor(content.boxTree()) + added.start;
            static_cast<BoxSelection&>(at).boxes.setSegment(start, start + added.length);
            return true;
        });
        if (!isAdded || !cell || !isInset)
            return isAdded && cell;
        LayoutCell(OutermostCell(*cell));
        const int caret = start + 2; // in the tag, which keeps the formula from being evaluated
        if (inside)
            SelectContent(cell->notebook(), *inside, 0, 0);
        else if (!isText)
            SelectContent(cell->notebook(), *cell, caret, caret);
        return true;
    }

    LiveRef<Cell> const cell;

private:
    // So that it can be changed.
    bool select() const
    {
        if (!OutermostCell(*cell).isLinked())
            return false; // somebody took it away meanwhile
        Notebook& notebook = cell->notebook();
        LeaveTextInGraphic(notebook);
        {
            const CellScope scope(*cell);
            BoxDataBox* const root = scope.shown().boxTree();
            Box const* const graphic = root ? place.findIn(*root) : nullptr;
            if (!graphic)
                return false;
            const int start = graphic->characterOffsetInAncestor(root);
            SelectContent(notebook, *cell, start, start + graphic->characterCount);
        }
        return !IsSelectionProtected(notebook, SelectionChange::Edit) && cell;
    }

    BoxPlace const place;
};

struct Sketch
{
    Sketch(Cell& cell, GraphicsBox const& graphic, GraphicsTool tool)
        : graphic(cell, graphic), tool(tool), style(graphic.resolvedStyle), element(graphic, tool)
    {}

    DrawnGraphic const graphic;
    GraphicsTool const tool;
    CellStyle* const style;
    NewElement element;
};

// Each click adds a corner. The last one is where the mouse is; the others stand in the graphic as soon as
// they make an element, so that they are kept, saved and asked about like all that is there.
class CornersTracker final : public EventTracker
{
public:
    CornersTracker(Cell& cell, Sketch begun)
        : EventTracker(cell.notebook().window(), cell.notebook(), cell), sketch(std::move(begun)),
          overlay(cell, [this](Graphics& graphics) { sketch.element.draw(graphics, sketch.style); })
    {}

    bool trackMouseMoved(DesktopWindow*, DesktopEvent const& event) override
    {
        if (const std::optional<FloatPoint> point = pointOf(event)) {
            corners().back() = *point;
            overlay.changed();
        }
        SetMouseCursor(CursorOfDrawingTool(sketch.tool).value());
        return true;
    }
    bool trackMouseDown(DesktopWindow* pressed, DesktopEvent const* event) override
    {
        if (isEntering)
            return false; // somebody is asked whether the graphic may be changed
        const std::optional<FloatPoint> point =
            event && window.get() == pressed ? pointOf(*event) : std::nullopt;
        if (!point) {
            finishAsDrawn();
            return event == nullptr;
        }
        const bool isAtLast = isNear(*point, corners()[corners().size() - 2]);
        const bool isAtFirst = isNear(*point, corners().front());
        if (!isAtLast && !isAtFirst) {
            corners().back() = *point;
            corners().push_back(*point);
            enterCorners();
            return true;
        }
        // A line that ends where it began is closed; areas are so by themselves.
        if (isAtLast || sketch.tool == DrawPolygon)
            corners().pop_back();
        else
            corners().back() = corners().front();
        finish();
        return true;
    }
    // Nothing that was drawn is lost but by Escape.
    bool trackKeyDown(DesktopWindow*, DesktopEvent const&, CommandRecord const& record) override
    {
        if (record.command == CommandOrOption::ShortNameDelimiter)
            giveUp();
        else if (record.command == CommandOrOption::DeletePrevious)
            takeBackCorner();
        else
            finishAsDrawn();
        return true;
    }
    bool trackCommand(DesktopWindow*, CommandRecord const& record) override
    {
        const bool isUndo = record.command == CommandOrOption::Undo;
        if (isUndo)
            takeBackCorner();
        else
            finishAsDrawn();
        return isUndo;
    }
    bool trackModifiersChanged() override { return false; }
    bool trackOwnsCell(Cell const*) const override { return false; }

private:
    std::vector<FloatPoint>& corners() { return sketch.element.points; }

    std::optional<FloatPoint> pointOf(DesktopEvent const& event)
    {
        const PointerPlace place(event);
        Cell* const drawnIn = cell.get();
        if (!place.cell || !drawnIn || place.cell.get() != &OutermostCell(*drawnIn))
            return std::nullopt;
        const FloatPoint point = toPoints(PointFromOutermostCell(*drawnIn, place.inCell));
        return event.modifiers & ShiftKey
                   ? ConstrainedPoint(sketch.tool, corners()[corners().size() - 2], point)
                   : point;
    }

    std::size_t least() const { return sketch.tool == DrawPolygon ? 3 : 2; }

    // The last corner follows the mouse, the first stays.
    void takeBackCorner()
    {
        if (corners().size() < 3)
            return giveUp();
        if (corners().size() - 2 < least())
            takeOut();
        corners().erase(corners().end() - 2);
        enterCorners();
    }
    void enterCorners()
    {
        overlay.changed();
        if (corners().size() - 1 < least())
            return;
        const FloatPoint mouse = corners().back();
        corners().pop_back();
        BoxSlot element = sketch.element.makeUnfinished();
        corners().push_back(mouse);
        if (!enter(std::move(element)))
            end();
    }
    void giveUp()
    {
        takeOut();
        end();
    }
    void finishAsDrawn()
    {
        corners().pop_back();
        finish();
    }
    void finish()
    {
        if (corners().size() >= least())
            enter(sketch.element.make());
        end();
    }
    void end()
    {
        if (Cell* const drawnIn = cell.get())
            drawnIn->notebook().changes().endRun();
        dispose();
        putToolAway();
    }

    // In the place of the one with other corners; all of them are one step of Undo. False when the graphic
    // can't be changed.
    bool enter(BoxSlot element)
    {
        if (!sketch.graphic.cell)
            return false;
        UndoHistory& changes = sketch.graphic.cell->notebook().changes();
        if (!isEntered)
            changes.endRun();
        isOneStep =
            !isEntered || (isOneStep && changes.endsInRun(UndoType::Moving, sketch.graphic.cell->number));
        const Temporarily entering(isEntering, true);
        isEntered = sketch.graphic.add(std::move(element), nullptr, UndoType::Moving);
        return isEntered;
    }
    // Redo brings it again, whole.
    void takeOut()
    {
        if (!isEntered)
            return;
        const FloatPoint mouse = corners().back();
        corners().pop_back();
        if (enter(sketch.element.make()))
            DoNotebookCommand(sketch.graphic.cell->notebook(),
                              {isOneStep ? CommandOrOption::Undo : CommandOrOption::DeletePrevious});
        corners().push_back(mouse);
        isEntered = false;
    }

    Sketch sketch;
    ContentOverlay const overlay;
    bool isEntered = false, isEntering = false;
    bool isOneStep = false; // nobody else has changed the notebook since the first corners were entered
};

class DrawingPress final : public ReleasedPress
{
public:
    DrawingPress(Sketch begun, Point start) : sketch(std::move(begun)), start(toPoints(start)) {}

    void dragTo(Point point) override
    {
        if (!sketch.graphic.cell)
            return;
        Cell& cell = *sketch.graphic.cell;
        follow(toPoints(PointFromOutermostCell(cell, point)), GetCurrentModifiers() & ShiftKey);
        if (!overlay)
            overlay.emplace(cell,
                            [this](Graphics& graphics) { sketch.element.draw(graphics, sketch.style); });
        overlay->changed();
    }
    void release(Point point) override
    {
        dragTo(point);
        overlay.reset();
        if (!sketch.graphic.cell)
            return;
        Cell& cell = *sketch.graphic.cell;
        std::vector<FloatPoint> const& points = sketch.element.points;
        if (sketch.tool == DrawPolyline || sketch.tool == DrawPolygon) {
            StartTracker<CornersTracker>(cell, std::move(sketch));
            return;
        }
        if (sketch.tool == PlaceText) {
            sketch.graphic.add(sketch.element.make(),
                               NewCellInNotebook(cell.notebook(), "Text", CellType::Text));
        } else if (sketch.tool == DrawPoint || sketch.tool == PlaceQuor || !isStill(points)) {
            sketch.graphic.add(sketch.element.make());
        }
        putToolAway();
    }
    bool takesClicks() const override { return true; }

private:
    static bool isStill(std::vector<FloatPoint> const& points)
    {
        constexpr double least = 3;
        return std::ranges::all_of(points, [&](FloatPoint const& point) {
            return std::hypot(point.x - points.front().x, point.y - points.front().y) < least;
        });
    }

    void follow(FloatPoint const& point, bool isConstrained)
    {
        std::vector<FloatPoint>& points = sketch.element.points;
        switch (sketch.tool) {
        case DrawPoint:
            points = {point};
            break;
        case PlaceText:
        case PlaceQuor:
            points = {start};
            break;
        case DrawFreehand:
            if (points.empty())
                points = {start};
            if (std::max(std::abs(point.x - points.back().x), std::abs(point.y - points.back().y)) >= 1)
                points.push_back(point);
            break;
        default:
            points = {start, isConstrained ? ConstrainedPoint(sketch.tool, start, point) : point};
        }
    }

    Sketch sketch;
    FloatPoint const start;
    std::optional<ContentOverlay> overlay;
};

constexpr std::pair<GraphicsTool, MouseCursor> Cursors[] = {
    {DrawPoint, MouseCursor::DrawPoint},       {DrawCircle, MouseCursor::DrawCircle},
    {DrawFreehand, MouseCursor::DrawFreehand}, {DrawLine, MouseCursor::DrawLine},
    {DrawArrow, MouseCursor::DrawArrow},       {DrawRectangle, MouseCursor::DrawRectangle},
    {DrawPolyline, MouseCursor::DrawPolyline}, {DrawPolygon, MouseCursor::DrawPolygon},
    {PlaceText, MouseCursor::PlaceText},       {PlaceQuor, MouseCursor::PlaceFormula},
};

}

std::optional<MouseCursor> CursorOfDrawingTool(GraphicsTool tool)
{
    auto const* const row = std::ranges::find(Cursors, tool, &std::pair<GraphicsTool, MouseCursor>::first);
    return row == std::end(Cursors) ? std::nullopt : std::optional(row->second);
}

std::unique_ptr<ReleasedPress> PressDrawingTool(Cell& cell, GraphicsBox const& graphic, Point point,
                                                GraphicsTool tool)
{
    return std::make_unique<DrawingPress>(Sketch(cell, graphic, tool), point);
}
