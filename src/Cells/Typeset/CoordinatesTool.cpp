#include "Cells/Typeset/CoordinatesTool.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Foundation/Everlasting.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/Editing/CoordinateMarkers.h"
#include "Graphics/Editing/GraphicsPoint.h"
#include "Graphics/GraphicsTools.h"
#include "Graphics2D/GraphicsBox.h"
#include "Notebook/Notebook.h"
#include "Options/EvaluationContext.h"
#include "Platform/CoordinateTooltip.h"
#include "Platform/DesktopEvent.h"

#include <cmath>

namespace {

class MarkedGraphic
{
public:
    static MarkedGraphic& shared()
    {
        static Everlasting<MarkedGraphic> only;
        if (!only->markers.isEmpty() && CurrentGraphicsTool(Tools2D) != GraphicsTool::GetCoordinates)
            only->clear();
        return *only;
    }

    // Those of another graphic go.
    void take(LiveRef<Cell> const& newCell, BoxPlace const& newPlace)
    {
        if (find(newCell.get()) && *place == newPlace)
            return;
        redraw();
        clear();
        cell = newCell;
        place = newPlace;
    }
    void clear()
    {
        markers = {};
        cell = nullptr;
        place.reset();
    }
    // Null when it is in another cell, or gone.
    GraphicRoot* find(Cell const* where) const
    {
        if (!where || cell.get() != where || !place)
            return nullptr;
        BoxDataBox* const root = CellScope(*cell).shown().boxTree();
        return root ? static_cast<GraphicRoot*>(place->findIn(*root)) : nullptr;
    }
    void redraw() const
    {
        if (cell)
            CellChanged(*cell, CellChange::Layout);
    }

    CoordinateMarkers markers;

private:
    LiveRef<Cell> cell;
    std::optional<BoxPlace> place;
};

class MarkerPress final : public ReleasedPress
{
public:
    MarkerPress(Cell& cell, GraphicsBox const& graphic, Point start, unsigned modifiers)
        : cell(cell), place(graphic), start(toPoints(start)), last(this->start), modifiers(modifiers)
    {}

    void dragTo(Point point) override
    {
        MarkedGraphic& marked = MarkedGraphic::shared();
        GraphicRoot* const graphic = begin();
        if (!graphic || modifiers & CtrlKey)
            return;
        const FloatPoint now = toPoints(PointFromOutermostCell(*cell, point));
        const FloatPoint way = {now.x - last.x, now.y - last.y};
        constexpr double step = 2;
        if (hold) {
            marked.markers.move(*graphic, *hold, way);
            last = now;
        } else if (std::max(std::abs(way.x), std::abs(way.y)) >= step) {
            marked.markers.add(*graphic, now, false);
            last = now;
        }
        marked.redraw();
    }
    void release(Point point) override
    {
        dragTo(point);
        MarkedGraphic& marked = MarkedGraphic::shared();
        if (!marked.find(cell.get()))
            return; // another tool has taken the markers away
        if (modifiers & CtrlKey && hold)
            marked.markers.remove(*hold);
        marked.markers.removeEmptyRectangle();
        marked.redraw();
    }
    bool takesClicks() const override { return true; }
    // So that the markers can be copied.
    bool selects() const override { return true; }

private:
    static FloatPoint toPoints(Point point) { return {FixCoordToPoints(point.x), FixCoordToPoints(point.y)}; }

    GraphicRoot* begin()
    {
        MarkedGraphic& marked = MarkedGraphic::shared();
        if (!cell)
            return nullptr;
        if (!hasBegun)
            marked.take(cell, place);
        GraphicRoot* const graphic = marked.find(cell.get());
        if (std::exchange(hasBegun, true) || !graphic)
            return graphic;
        hold = marked.markers.at(*graphic, start);
        if (!hold && modifiers & AltKey)
            hold = marked.markers.add(*graphic, start, true);
        else if (!hold && !(modifiers & CtrlKey))
            marked.markers.add(*graphic, start, false);
        return graphic;
    }

    LiveRef<Cell> const cell;
    BoxPlace const place;
    FloatPoint const start;
    FloatPoint last;
    unsigned const modifiers;
    bool hasBegun = false;
    std::optional<CoordinateMarkers::Hold> hold; // none leaves a trail
};

}

std::unique_ptr<ReleasedPress> PressCoordinatesTool(Cell& cell, GraphicsBox const& graphic, Point point,
                                                    unsigned modifiers)
{
    return std::make_unique<MarkerPress>(cell, graphic, point, modifiers);
}

ExprRef CoordinatesTooltip(Box& root, Point point)
{
    if (CurrentGraphicsTool(Tools2D) != GraphicsTool::GetCoordinates)
        return nullptr;
    const GraphicsPoint pointed = GraphicsAt(root, point);
    auto* const graphic = dynamic_cast<GraphicsBox*>(pointed.graphic);
    if (!graphic)
        return nullptr;
    EvaluationContext context(*graphic);
    const ExprRef function = CoordinatesToolFunction(*graphic, "DisplayFunction");
    const FloatPoint values = ValuesAt(*graphic, pointed.plain);
    return MakeCoordinateTooltip(context, function.get(), values.x, values.y, false);
}

void DrawCoordinateMarkers(Cell const& cell, Graphics& graphics)
{
    MarkedGraphic const& marked = MarkedGraphic::shared();
    if (marked.markers.isEmpty())
        return;
    if (GraphicRoot const* const graphic = marked.find(&cell))
        marked.markers.draw(graphics, *graphic);
}

std::optional<std::u16string> CopiedCoordinates(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    MarkedGraphic& marked = MarkedGraphic::shared();
    if (!selection || marked.markers.isEmpty())
        return std::nullopt;
    const CellScope scope(*notebook.selection.anchorCell);
    GraphicRoot* const graphic = marked.find(notebook.selection.anchorCell);
    if (!graphic || selection->enclosingGraphicsBox() != graphic)
        return std::nullopt;
    return marked.markers.text(*graphic);
}
