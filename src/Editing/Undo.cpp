#include "Editing/Undo.h"

#include "Boxes/BoxTree.h"
#include "Foundation/Errors/Messages.h"
#include "Options/GlobalStyles.h"

#include <algorithm>
#include <utility>

namespace {

struct UndoRecord
{
    UndoType type = UndoType::None;
    UndoableBoxes* place = nullptr;
    CharacterRange selected;
    BoxSlot boxes;
    bool isRunOpen = false;
};

UndoRecord Record;

// The recorded boxes are laid out as they were.
class RecordedStyles final : StyleHolder
{
    void markStylesInUse() override
    {
        if (Record.boxes)
            MarkBoxStylesInUse(*Record.boxes);
    }
};

void record(UndoableBoxes& place, UndoType type)
{
    static const RecordedStyles styles;
    ClearUndo();
    Record = {type, &place, place.undoableSelection(), place.undoableBoxes().clone(),
              type == UndoType::Typing};
}

bool isTooLarge(Box const& boxes)
{
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), CellStyleCommand::MaxUndoSize);
    return boxes.bytes() >= std::size_t(std::max(limit, 0));
}

void refuse()
{
    static bool isReported = false;
    if (!std::exchange(isReported, true))
        ReportError(TextResource::cantUndoTooBig);
    ClearUndo();
    Record.type = UndoType::Impossible;
}

}

UndoableBoxes::~UndoableBoxes()
{
    if (Record.place == this)
        ClearUndo();
}

void SetBoxUndo(UndoableBoxes& place, UndoType type)
{
    switch (type) {
    case UndoType::Typing:
        if (!Record.isRunOpen || Record.place != &place)
            record(place, type);
        return;
    case UndoType::EndTyping:
        Record.isRunOpen = false;
        return;
    case UndoType::GraphicsEdit:
        return isTooLarge(place.undoableBoxes()) ? refuse() : record(place, type);
    case UndoType::CutBoxes:
    case UndoType::PasteBoxes:
    case UndoType::ClearBoxes:
    case UndoType::ReplaceBoxes:
        return record(place, type);
    case UndoType::CopyBoxes:
    case UndoType::None:
    case UndoType::Impossible:
        return ClearUndo();
    }
}

void ClearUndo()
{
    Record = {};
}

bool CanUndo()
{
    return Record.type != UndoType::None && Record.type != UndoType::Impossible;
}

void DoUndo()
{
    // The boxes taken out go with this record, after nobody shows them any more.
    UndoRecord undone = std::exchange(Record, {});
    if (undone.boxes)
        undone.place->exchangeBoxes(undone.boxes, undone.selected);
    else
        ReportError(TextResource::cantUndoThat);
}
