// One level of undo for the whole program: the step that takes back the last change. What it takes away it
// keeps, so that the next Undo brings that again, until something else is changed.
//
// Whoever is about to change something opens an UndoScope around the change.
#pragma once

#include <functional>
#include <memory>

// What takes back one change: of boxes (Editing/BoxUndo.h), of text, of cells.
class UndoStep
{
public:
    virtual ~UndoStep() = default;

    // Exchanges what is there now and what was recorded.
    virtual void takeBack() = 0;
    // Whether what is there now differs from what was recorded.
    virtual bool hasChange() const = 0;
    // False when the place of the change is gone.
    virtual bool isPossible() const { return true; }
};

enum class UndoType
{
    Typing, // and every editing action: they join into one run, until EndUndoRun
    Single  // taken back alone: cut, paste, clear, replace
};

// A change from beginning to end. Where nothing has changed by then, the former step is there again.
class UndoScope
{
public:
    using StepMaker = std::function<std::unique_ptr<UndoStep>()>;

    // Typing goes on with the run that is open in the same place; otherwise `record` makes a step of what is
    // there before the change. Without a step the change can't be taken back.
    UndoScope(UndoType type, void const* place, StepMaker const& record);
    ~UndoScope();
    UndoScope(UndoScope const&) = delete;
    UndoScope& operator=(UndoScope const&) = delete;

private:
    struct Former;

    std::unique_ptr<Former> former; // null when a run goes on
};

// The caret has moved: what is typed from now on is taken back without what was typed before.
void EndUndoRun();
void ClearUndo();
// Clears the record when it is of that place.
void ForgetUndo(void const* place);

bool CanUndo();
void DoUndo();

// What shows before it is settled, as an input method composes it. It is no change yet: Undo knows nothing of
// it, and before the next change it is taken back. There is one at a time.
void PutOnTrial(void const* place, std::unique_ptr<UndoStep> step);
// False when nothing is on trial, or the place has gone.
bool TakeBackTrial();
