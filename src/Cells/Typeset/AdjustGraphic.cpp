#include "Cells/Typeset/AdjustGraphic.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellContent.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/CellWay.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/GraphEditRootBox.h"
#include "Notebook/Notebook.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

// It holds no boxes, so nothing is laid out but the one that changes.
class AdjustmentStep final : public UndoStep
{
public:
    AdjustmentStep(cellRecord& cell, BoxPlace const& place, GraphEditBox const& box)
        : way(cell), place(place), before(box)
    {}

    void exchange() override
    {
        cellRecord& cell = *way.find();
        const CellScope scope(cell);
        GraphEditBox* const box = findIn(cell);
        const Settings taken = std::exchange(before, Settings(*box));
        box->setMetaclass(taken.options);
        if (!taken.places.empty())
            box->setPlaces(taken.places);
        if (Box* const graphic = BoxFindEnclosingGraphic(box->parent))
            static_cast<GraphEditRootBox*>(graphic)->keepEdit(*box);
        box->invalidateFormat();
        CellChanged(cell);
    }
    bool hasChange() const override
    {
        cellRecord* const cell = way.find();
        GraphEditBox const* const box = cell ? findIn(*cell) : nullptr;
        return box && Settings(*box) != before;
    }
    bool isPossible() const override
    {
        cellRecord* const cell = way.find();
        return cell && findIn(*cell);
    }
    std::size_t bytes() const override { return sizeof *this; }

private:
    struct Settings
    {
        explicit Settings(GraphEditBox const& box) : options(box.metaclass())
        {
            for (GraphCoordArray const* const place : box.places())
                places.emplace_back(place->written());
        }
        bool operator!=(Settings const& other) const
        {
            return options.get() != other.options.get() || places != other.places;
        }

        BoxMetaclassRef options;
        std::vector<ExprRef> places;
    };

    GraphEditBox* findIn(cellRecord& cell) const
    {
        BoxDataBox* const root = CellScope(cell).shown().boxTree();
        return root ? static_cast<GraphEditBox*>(place.findIn(*root)) : nullptr;
    }

    CellWay const way;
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

std::vector<BoxPlace> graphicsOf(cellRecord& cell, Selection* selection)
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
        const int start = graphic->ncharOffsetInAncestor(root);
        if (!selection || selection->segments.contains(start, start + graphic->nChars))
            places.push_back(place);
    }
    return places;
}

}

UndoScope::StepMaker RecordAdjustment(LiveRef<cellRecord> const& cell, BoxPlace const& place)
{
    return [cell, place]() -> std::unique_ptr<UndoStep> {
        BoxDataBox* const root = CellScope(*cell).shown().boxTree();
        Box const* const box = root ? place.findIn(*root) : nullptr;
        return box ? std::make_unique<AdjustmentStep>(*cell, place, static_cast<GraphEditBox const&>(*box))
                   : nullptr;
    };
}

static std::vector<LiveRef<cellRecord>> cellsToSearch(Notebook& notebook)
{
    std::vector<LiveRef<cellRecord>> cells;
    if (notebook.selection.content)
        cells.emplace_back(*notebook.selection.theCell);
    else
        for (cellRecord* const cell : SelectedCells(notebook))
            cells.emplace_back(*cell);
    return cells;
}

// Cells that nobody has looked at are not loaded for that.
bool AreGraphicsSelected(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    return std::ranges::any_of(cellsToSearch(notebook), [=](LiveRef<cellRecord> const& cell) {
        return cell->type == CellType::Typeset && (!cell->content || !graphicsOf(*cell, selection).empty());
    });
}

bool AdjustSelectedGraphics(Notebook& notebook, std::function<bool(GraphEditRootBox&)> const& change)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    const std::vector<LiveRef<cellRecord>> cells = cellsToSearch(notebook);
    bool isChanged = false;
    for (LiveRef<cellRecord> const& cell : cells)
        for (BoxPlace const& place : graphicsOf(*cell, selection)) {
            notebook.changes().endRun();
            isChanged |= AdjustCell(cell, RecordAdjustment(cell, place), [&](CellContent& content) {
                Box* const graphic = place.findIn(*content.boxTree());
                return graphic && change(static_cast<GraphEditRootBox&>(*graphic));
            });
        }
    notebook.changes().endRun();
    return isChanged;
}
