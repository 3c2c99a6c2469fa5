#include "Editing/BoxUndo.h"

#include "Boxes/BoxTree.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <utility>

namespace {

// With all options; layout does not count.
bool areSame(Box const& a, Box const& b)
{
    const std::span<BoxSlot const> ours = a.children(), others = b.children();
    if (a.typeNumber() != b.typeNumber() || a.metaclass() != b.metaclass() ||
        a.ownOptions() != b.ownOptions() || ours.size() != others.size() ||
        a.writtenArguments() != b.writtenArguments())
        return false;
    // Numbers with other digits may show the same.
    if (ours.empty() || a.is(BoxTypeNumber::NumberBox))
        return a.equal(b, false, false) && a.getLexInfo()->implicit == b.getLexInfo()->implicit;
    return std::ranges::equal(
        ours, others, [](BoxSlot const& x, BoxSlot const& y) { return x && y ? areSame(*x, *y) : x == y; });
}

class BoxUndoStep final : public UndoStep, StyleHolder
{
public:
    explicit BoxUndoStep(UndoableBoxes& place)
        : place(place), boxes(place.undoableBoxes().clone()), selected(place.undoableSelection())
    {}

    void takeBack() override
    {
        const CharacterRange now = place.undoableSelection();
        place.exchangeBoxes(boxes, selected);
        selected = now;
    }
    bool hasChange() const override { return !areSame(*boxes, place.undoableBoxes()); }

private:
    // The recorded boxes are laid out as they were.
    void markStylesInUse() override { MarkBoxStylesInUse(*boxes); }

    UndoableBoxes& place;
    BoxSlot boxes;
    CharacterRange selected;
};

bool isTooLarge(Box const& boxes)
{
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), CellStyleCommand::MaxUndoSize);
    return boxes.bytes() >= std::size_t(std::max(limit, 0));
}

}

std::unique_ptr<UndoStep> RecordBoxes(UndoableBoxes& place, UndoSize size)
{
    static bool isReported = false;
    if (size == UndoSize::Any || !isTooLarge(place.undoableBoxes()))
        return std::make_unique<BoxUndoStep>(place);
    if (!std::exchange(isReported, true))
        ReportError(TextResource::cantUndoTooBig);
    return nullptr;
}

UndoableBoxes::~UndoableBoxes()
{
    ForgetUndo(this);
}

BoxUndoScope::BoxUndoScope(UndoableBoxes& place, UndoType type, UndoSize size)
    : UndoScope(type, &place, [&] { return RecordBoxes(place, size); })
{}
