#include "Editing/Undo.h"
#include "Foundation/TextResourceNames.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"

#include <utility>

namespace {

struct UndoRecord
{
    std::unique_ptr<UndoStep> step;
    void const* place = nullptr;
    bool isRunOpen = false;
};

// It may hold the last of a notebook, which must not go when the program ends.
Everlasting<UndoRecord> keptRecord;
UndoRecord& Record = *keptRecord;
struct TrialRecord : UndoRecord
{};
Everlasting<TrialRecord> keptTrial;
TrialRecord& Trial = *keptTrial;

}

struct UndoScope::Former
{
    UndoRecord record;
    UndoStep const* successor; // the step of this scope
};

UndoScope::UndoScope(UndoType type, void const* place, StepMaker const& record)
{
    const bool isTyping = type == UndoType::Typing;
    if (isTyping && Record.isRunOpen && Record.place == place)
        return;
    std::unique_ptr<UndoStep> step = record();
    UndoStep const* const successor = step.get();
    former = std::make_unique<Former>(
        Former{std::exchange(Record, {std::move(step), place, isTyping}), successor});
}

UndoScope::~UndoScope()
{
    const bool isOwn = former && former->successor && Record.step.get() == former->successor;
    if (isOwn && !Record.step->hasChange())
        Record = std::move(former->record);
}

void EndUndoRun()
{
    Record.isRunOpen = false;
}

void ClearUndo()
{
    Record = {};
}

void ForgetUndo(void const* place)
{
    if (Record.place == place)
        ClearUndo();
    if (Trial.place == place)
        Trial = {};
}

bool CanUndo()
{
    return Record.step && Record.step->isPossible();
}

void DoUndo()
{
    if (!CanUndo()) {
        ReportError(TextResource::cantUndoThat);
        return;
    }
    UndoRecord record = std::exchange(Record, {});
    record.isRunOpen = false;
    record.step->takeBack();
    Record = std::move(record);
}

void PutOnTrial(void const* place, std::unique_ptr<UndoStep> step)
{
    Trial = {{std::move(step), place}};
}

bool TakeBackTrial()
{
    const std::unique_ptr<UndoStep> step = std::exchange(Trial, {}).step;
    if (!step || !step->isPossible())
        return false;
    step->takeBack();
    return true;
}
