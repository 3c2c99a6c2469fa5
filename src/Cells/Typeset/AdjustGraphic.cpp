#include "Cells/Typeset/AdjustGraphic.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellContent.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Graphics/GraphEditRootBox.h"
#include "Notebook/Notebook.h"

#include <utility>
#include <vector>

namespace {

// It holds no boxes, so nothing is laid out but that graphic.
class GraphicOptionsStep final : public UndoStep
{
public:
    GraphicOptionsStep(LiveRef<cellRecord> const& cell, BoxPlace const& place, BoxMetaclass const* options)
        : cell(cell), place(place), options(options)
    {}

    void takeBack() override
    {
        const CellScope scope(*cell);
        Box* const graphic = find();
        if (!graphic)
            return;
        BoxMetaclassRef now(graphic->metaclass());
        graphic->setMetaclass(std::exchange(options, std::move(now)));
        graphic->invalidateFormat();
        CellChanged(*cell);
    }
    bool hasChange() const override
    {
        const CellScope scope(*cell);
        Box const* const graphic = find();
        return graphic && graphic->metaclass() != options.get();
    }
    bool isPossible() const override { return bool(cell); }

private:
    Box* find() const
    {
        BoxDataBox* const root = CellScope(*cell).shown().boxTree();
        return root ? place.findIn(*root) : nullptr;
    }

    LiveRef<cellRecord> const cell;
    BoxPlace const place;
    BoxMetaclassRef options;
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

UndoScope::StepMaker RecordGraphicOptions(LiveRef<cellRecord> const& cell, BoxPlace const& place)
{
    return [cell, place]() -> std::unique_ptr<UndoStep> {
        BoxDataBox* const root = CellScope(*cell).shown().boxTree();
        Box const* const graphic = root ? place.findIn(*root) : nullptr;
        return graphic ? std::make_unique<GraphicOptionsStep>(cell, place, graphic->metaclass()) : nullptr;
    };
}

bool AdjustSelectedGraphics(Notebook& notebook, std::function<bool(GraphEditRootBox&)> const& change)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    std::vector<LiveRef<cellRecord>> cells;
    if (notebook.selection.content)
        cells.emplace_back(*notebook.selection.theCell);
    else
        for (cellRecord* const cell : SelectedCells(notebook))
            cells.emplace_back(*cell);
    bool isChanged = false;
    for (LiveRef<cellRecord> const& cell : cells)
        for (BoxPlace const& place : graphicsOf(*cell, selection)) {
            EndUndoRun();
            isChanged |= AdjustCell(cell, RecordGraphicOptions(cell, place), [&](CellContent& content) {
                Box* const graphic = place.findIn(*content.boxTree());
                return graphic && change(static_cast<GraphEditRootBox&>(*graphic));
            });
        }
    EndUndoRun();
    return isChanged;
}
