#include "Cells/Typeset/GraphicsClicks.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellContent.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/CellWay.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/Undo.h"
#include "Graphics/Editing/BoxPlace.h"
#include "Graphics/Editing/ElementPress.h"
#include "Graphics/Editing/GraphicsPoint.h"
#include "Graphics/Editing/SizePress.h"
#include "Graphics/GraphEditRootBox.h"
#include "Graphics2D/GraphicsBox.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/ViewPress.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/EventUtilities.h"
#include "Platform/MacEvent.h"

#include <algorithm>
#include <utility>

namespace {

// Takes back how a graphic is seen. It holds no boxes, so nothing is laid out but that graphic.
class GraphicOptionsStep final : public UndoStep
{
public:
    GraphicOptionsStep(cellRecord& cell, GraphEditRootBox const& graphic)
        : way(cell), place(graphic), options(graphic.metaclass())
    {}

    void exchange() override
    {
        cellRecord* const cell = way.find();
        const CellScope scope(*cell);
        Box* const graphic = findIn(*cell);
        BoxMetaclassRef now(graphic->metaclass());
        graphic->setMetaclass(std::exchange(options, std::move(now)));
        graphic->invalidateFormat();
        CellChanged(*cell);
    }
    bool hasChange() const override
    {
        cellRecord* const cell = way.find();
        Box const* const graphic = cell ? findIn(*cell) : nullptr;
        return graphic && graphic->metaclass() != options.get();
    }
    bool isPossible() const override
    {
        cellRecord* const cell = way.find();
        return cell && findIn(*cell);
    }
    std::size_t bytes() const override { return sizeof *this; }

private:
    Box* findIn(cellRecord& cell) const
    {
        BoxDataBox* const root = CellScope(cell).shown().boxTree();
        return root ? place.findIn(*root) : nullptr;
    }

    CellWay const way;
    BoxPlace const place;
    BoxMetaclassRef options;
};

class GraphicDrag final : public ReleasedPress
{
public:
    GraphicDrag(cellRecord& cell, GraphEditRootBox const& graphic, NPoint start,
                std::unique_ptr<GraphicsPress> press)
        : cell(cell), place(graphic), start(start), press(std::move(press))
    {
        cell.notebook().changes().endRun();
    }

    void dragTo(NPoint point) override
    {
        if (!cell || !press)
            return;
        const GraphicsDrag drag = {start, PointFromOutermostCell(*cell, point),
                                   bool(GetCurrentModifiers() & ShiftKey)};
        bool isOver = false;
        const auto record = [this]() -> std::unique_ptr<UndoStep> {
            BoxDataBox* const root = CellScope(*cell).shown().boxTree();
            Box* const graphic = root ? place.findIn(*root) : nullptr;
            return graphic
                       ? std::make_unique<GraphicOptionsStep>(*cell, static_cast<GraphEditRootBox&>(*graphic))
                       : nullptr;
        };
        const auto change = [&](CellContent& content) {
            BoxDataBox* const root = content.boxTree();
            isOver = !root || !press->dragTo(*root, drag);
            return !isOver;
        };
        if (press->isAdjustment())
            AdjustCell(cell, record, change);
        else
            EditCell(cell, UndoType::Typing,
                     [&](CellContent& content, ContentSelection&) { return change(content); });
        if (isOver)
            press.reset();
    }
    void release(NPoint point) override
    {
        dragTo(point);
        if (BoxDataBox* const root = cell && press ? CellScope(*cell).shown().boxTree() : nullptr) {
            press->end(*root);
            CellChanged(*cell, CellChange::Layout);
        }
        if (cell)
            cell->notebook().changes().endRun();
    }

    bool selects() const override { return press && !press->isAdjustment(); }

private:
    LiveRef<cellRecord> const cell;
    BoxPlace const place;
    NPoint const start;
    std::unique_ptr<GraphicsPress> press; // null when it is over
};

ViewMotion motionFor(unsigned modifiers)
{
    const bool isZooming = modifiers & (CommandKey | OptionKey), isPanning = modifiers & ShiftKey;
    return isZooming && !isPanning ? ViewMotion::Zoom : isPanning ? ViewMotion::Pan : ViewMotion::Rotate;
}

// Null where there is none that turns.
Graphics3DBox* graphicInSpaceAt(Box& root, NPoint point)
{
    auto* const graphic = dynamic_cast<Graphics3DBox*>(GraphicsAt(root, point).graphic);
    return graphic && !GetCellStyleBool(graphic->cstyle, CellStyleCommand::Deployed) ? graphic : nullptr;
}

Selection const* selectionIn(Box const& root)
{
    Notebook* const notebook = CurrentNotebookEnv ? CurrentNotebookEnv->notebook : nullptr;
    Selection const* const selected = notebook ? SelectionInBoxes(notebook->selection) : nullptr;
    return selected && selected->root == &root ? selected : nullptr;
}

// Of a graphic in the plane that is selected, or has a selected element.
GraphEditBox* elementToMove(Box& root, NPoint point)
{
    Selection const* const selected = selectionIn(root);
    auto* const graphic = selected ? dynamic_cast<GraphicsBox*>(GraphicsAt(root, point).graphic) : nullptr;
    if (!graphic || !graphic->isOpenTo(*selected, graphic->ncharOffsetInAncestor(&root)))
        return nullptr;
    Box* const element = const_cast<Box*>(root.boxAtPoint(point));
    return element != graphic ? AsGraphEditBox(element) : nullptr;
}

struct HandleOfGraphic
{
    GraphEditRootBox* graphic;
    RectHandle handle;
};

std::optional<HandleOfGraphic> handleAt(Box const& root, NPoint point)
{
    Selection const* const selected = selectionIn(root);
    Box* const graphic = selected ? SelectedGraphic(*selected) : nullptr;
    if (!graphic || GetCellStyleBool(graphic->cstyle, CellStyleCommand::Deployed))
        return std::nullopt;
    const std::optional<RectHandle> handle = HandleAt(RectOfGraphic(*graphic), point);
    return handle ? std::optional(HandleOfGraphic{static_cast<GraphEditRootBox*>(graphic), *handle})
                  : std::nullopt;
}

}

std::optional<MouseCursor> CursorInGraphic(Box& root, NPoint point, unsigned modifiers)
{
    if (const auto pressed = handleAt(root, point))
        return CursorOfHandle(pressed->handle);
    if (elementToMove(root, point))
        return MouseCursor::SelectObject;
    Graphics3DBox const* const graphic = graphicInSpaceAt(root, point);
    return graphic ? std::optional(CursorOverView(*graphic, point, motionFor(modifiers))) : std::nullopt;
}

std::unique_ptr<ContentPress> PressGraphic(cellRecord& outer, NPoint point, unsigned modifiers)
{
    cellRecord& cell = InnermostCellAt(outer, point);
    const CellScope scope(cell);
    BoxDataBox* const root = scope.shown().boxTree();
    const NPoint inside = PointFromOutermostCell(cell, point);
    if (!root)
        return nullptr;
    if (const auto pressed = handleAt(*root, inside))
        return std::make_unique<GraphicDrag>(cell, *pressed->graphic, inside,
                                             PressHandle(*pressed->graphic, pressed->handle));
    if (GraphEditBox* const element = elementToMove(*root, inside)) {
        auto press = PressElement(*element);
        auto& graphic = static_cast<GraphEditRootBox&>(*BoxFindEnclosingGraphic(element));
        return press ? std::make_unique<GraphicDrag>(cell, graphic, inside, std::move(press)) : nullptr;
    }
    Graphics3DBox* const graphic = graphicInSpaceAt(*root, inside);
    if (!graphic)
        return nullptr;
    return std::make_unique<GraphicDrag>(cell, *graphic, inside, PressView(*graphic, motionFor(modifiers)));
}

bool NudgeElement(Box& root, Selection& selected, NMenuCommand command, int count)
{
    constexpr std::pair<NMenuCommand, NPoint> ways[] = {{NMenuCommand::NudgeLeft, {-1, 0}},
                                                        {NMenuCommand::NudgeRight, {1, 0}},
                                                        {NMenuCommand::NudgeUp, {0, -1}},
                                                        {NMenuCommand::NudgeDown, {0, 1}}};
    auto const* const way = std::ranges::find(ways, command, &std::pair<NMenuCommand, NPoint>::first);
    Box* const box = way != std::end(ways) && selected.isInsideGraphics() ? selected.selectedBox() : nullptr;
    if (!box)
        return false;
    bool hasMoved = false;
    const FixCoord distance = count * FixCoordsPerPoint;
    VisitGraphics(*box, [&](GraphEditBox& element) {
        const auto press = PressElement(element);
        if (!press)
            return;
        hasMoved = press->dragTo(root, {{}, {way->second.x * distance, way->second.y * distance}});
        press->end(root);
    });
    return hasMoved;
}
