#include "Cells/Typeset/AdjustGraphic.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellPath.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/GraphicRoot.h"
#include "Notebook/Notebook.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

// It holds no boxes, so nothing is laid out but the one that changes.
class AdjustmentStep final : public UndoStep
{
public:
    AdjustmentStep(Cell& cell, BoxPlace const& place, GraphicElement const& box)
        : way(cell), place(place), before(box)
    {}

    void exchange() override
    {
        Cell& cell = *way.find();
        const CellScope scope(cell);
        GraphicElement* const box = findIn(cell);
        const Settings taken = std::exchange(before, Settings(*box));
        box->setOptionValues(taken.options);
        if (!taken.places.empty())
            box->setPlaces(taken.places);
        if (Box* const graphic = FindEnclosingGraphic(box->parent))
            static_cast<GraphicRoot*>(graphic)->keepEdit(*box);
        box->invalidateFormat();
        CellChanged(cell);
    }
    bool hasChange() const override
    {
        Cell* const cell = way.find();
        GraphicElement const* const box = cell ? findIn(*cell) : nullptr;
        return box && Settings(*box) != before;
    }
    bool isPossible() const override
    {
        Cell* const cell = way.find();
        return cell && findIn(*cell);
    }
    std::size_t bytes() const override { return sizeof *this; }

private:
    struct Settings
    {
        explicit Settings(GraphicElement const& box) : options(box.optionValues())
        {
            for (CoordinateArray const* const place : box.places())
                places.emplace_back(place->written());
        }
        bool operator!=(Settings const& other) const
        {
            return options.get() != other.options.get() || places != other.places;
        }

        BoxOptionsRef options;
        std::vector<ExprRef> places;
    };

    GraphicElement* findIn(Cell& cell) const
    {
        BoxDataBox* const root = CellScope(cell).shown().boxTree();
        return root ? static_cast<GraphicElement*>(place.findIn(*root)) : nullptr;
    }

    CellPath const way;
    BoxPlace const place;
    Settings before;
};

void gatherGraphics(Box& box, std::vector<BoxPlace>& places)
{
    if (box.isGraphicsRoot()) {
        places.emplace_back(box);
        return;
    }
    for (BoxSlot const& child : box.children())
        if (child)
            gatherGraphics(*child, places);
}

std::vector<BoxPlace> graphicsOf(Cell& cell, Selection* selection)
{
    std::vector<BoxPlace> places;
    const CellScope scope(cell);
    BoxDataBox* const root = scope.shown().boxTree();
    if (!root)
        return places;
    if (Box* const around = selection ? selection->enclosingGraphicsBox() : nullptr)
        return {BoxPlace(*around)};
    std::vector<BoxPlace> all;
    gatherGraphics(*root, all);
    for (BoxPlace const& place : all) {
        Box const* const graphic = place.findIn(*root);
        const int start = graphic->characterOffsetInAncestor(root);
        if (!selection || selection->segments.contains(start, start + graphic->characterCount))
            places.push_back(place);
    }
    return places;
}

}

UndoScope::StepMaker RecordAdjustment(LiveRef<Cell> const& cell, BoxPlace const& place)
{
    return [cell, place]() -> std::unique_ptr<UndoStep> {
        BoxDataBox* const root = CellScope(*cell).shown().boxTree();
        Box const* const box = root ? place.findIn(*root) : nullptr;
        return box ? std::make_unique<AdjustmentStep>(*cell, place, static_cast<GraphicElement const&>(*box))
                   : nullptr;
    };
}

static std::vector<LiveRef<Cell>> cellsToSearch(Notebook& notebook)
{
    std::vector<LiveRef<Cell>> cells;
    if (notebook.selection.content)
        cells.emplace_back(*notebook.selection.anchorCell);
    else
        for (Cell* const cell : SelectedCells(notebook))
            cells.emplace_back(*cell);
    return cells;
}

// Cells that nobody has looked at are not loaded for that.
bool AreGraphicsSelected(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    return std::ranges::any_of(cellsToSearch(notebook), [=](LiveRef<Cell> const& cell) {
        return cell->type == CellType::Typeset && (!cell->content || !graphicsOf(*cell, selection).empty());
    });
}

bool AdjustSelectedGraphics(Notebook& notebook, std::function<bool(GraphicRoot&)> const& change)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    const std::vector<LiveRef<Cell>> cells = cellsToSearch(notebook);
    bool isChanged = false;
    for (LiveRef<Cell> const& cell : cells)
        for (BoxPlace const& place : graphicsOf(*cell, selection)) {
            notebook.changes().endRun();
            isChanged |= AdjustCell(cell, RecordAdjustment(cell, place), [&](CellContent& content) {
                Box* const graphic = place.findIn(*content.boxTree());
                return graphic && change(static_cast<GraphicRoot&>(*graphic));
            });
        }
    notebook.changes().endRun();
    return isChanged;
}
