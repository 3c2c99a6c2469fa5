#include "Editing/BoxUndo.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CompareBoxes.h"
#include "Options/CellStyle.h"

#include <optional>
#include <utility>

namespace {

class BoxUndoStep final : public UndoStep, StyleHolder
{
public:
    explicit BoxUndoStep(BoxFinder find)
        : find(std::move(find)), boxes(this->find()->undoableBoxes().clone()),
          selected(this->find()->undoableSelection())
    {}

    void exchange() override
    {
        UndoableBoxes& place = *find();
        const SelectionSegments then = selectedThen.value_or(place.undoableSelection());
        place.exchangeBoxes(boxes, selected);
        selectedThen = std::exchange(selected, then);
        size = 0;
    }
    void endChange() override
    {
        if (UndoableBoxes const* const place = find())
            selectedThen = place->undoableSelection();
    }
    bool hasChange() const override
    {
        UndoableBoxes const* const place = find();
        return place && !AreSameBoxes(*boxes, place->undoableBoxes());
    }
    bool isPossible() const override { return find() != nullptr; }
    // Asked of every step whenever a new one comes.
    std::size_t bytes() const override { return size = size > 0 ? size : boxes->bytes(); }

private:
    // The recorded boxes are laid out as they were.
    void markStylesInUse() override { MarkBoxStylesInUse(*boxes); }

    BoxFinder const find;
    BoxSlot boxes;
    SelectionSegments selected;                    // with the boxes that are kept
    std::optional<SelectionSegments> selectedThen; // with those that took their place
    mutable std::size_t size = 0;                  // 0 until it is asked for
};

}

std::unique_ptr<UndoStep> RecordBoxes(BoxFinder find)
{
    return std::make_unique<BoxUndoStep>(std::move(find));
}
