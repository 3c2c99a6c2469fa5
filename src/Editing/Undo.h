// Undo and Redo. A document has a list of steps, and each knows how to exchange what stands there with what
// it remembers: to bring a step again is to take back its taking back.
//
// Whoever is about to change something opens an UndoScope around the change. What is recorded while it is
// open is one step for the user, so a scope of its own holds together what several others change.
#pragma once

#include "Foundation/System/MachineMemory.h"

#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

// What takes back one change: of boxes (Editing/BoxUndo.h), of text, of cells.
class UndoStep
{
public:
    virtual ~UndoStep() = default;

    // Exchanges what is there now and what was recorded.
    virtual void exchange() = 0;
    // The change is over, for now. What is selected here is selected again when it is brought again, wherever
    // the user has gone since.
    virtual void endChange() {}
    // Whether what is there now differs from what was recorded.
    virtual bool hasChange() const = 0;
    // False when the place of the change is gone.
    virtual bool isPossible() const { return true; }
    // The step has no change yet, but its command goes on.
    virtual bool isWaiting() const { return false; }
    // What is still to come of a command that was taken back: a step that waits in its place. Null when all
    // is there.
    virtual std::unique_ptr<UndoStep> rest() { return nullptr; }
    // Of what it keeps.
    virtual std::size_t bytes() const = 0;
    // The document was saved: what the step keeps of the old file's text is its own from now on, so that the
    // rest can go.
    virtual void leaveFile() {}
    // Whether it exchanges all that the document holds, whatever that is.
    virtual bool isOfWhole() const { return false; }
    // For such a step: another one, which brings back what the document holds now.
    virtual std::unique_ptr<UndoStep> ofPresent() const { return nullptr; }
    // Somebody else has written there: what it says of the content is true no more. True when nothing else is
    // left of it.
    virtual bool forget(int /*place*/) { return false; }
};

enum class UndoType
{
    Typing,    // joins into one run, until the caret moves or nobody types for a while
    Line,      // a line break, with which such a run ends
    Structure, // begins one: a fraction goes with what is typed into it
    Deleting,  // joins as typing does
    Moving,    // all that one press of the mouse does, or a row of nudges
    Single     // taken back alone: every other command
};

class UndoHistory
{
public:
    UndoHistory() = default;
    ~UndoHistory() { clear(); }
    UndoHistory(UndoHistory const&) = delete;
    UndoHistory& operator=(UndoHistory const&) = delete;

    bool canUndo() const { return isAnyPossible(done); }
    bool canRedo() const { return isAnyPossible(undone); }
    // Another one after each command that has changed something; null without any.
    UndoStep const* newest() const { return done.empty() ? nullptr : done.back().get(); }
    // False when there is nothing that could be taken back, or brought again. When a step fails, what it has
    // done by then stays, and of all steps only those are left that exchange the whole.
    bool undo();
    bool redo();

    // The caret has moved: what is typed from now on is taken back without what was typed before.
    void endRun() { run.reset(); }
    // The newest step is such a run, and may still go on.
    bool endsInRun(UndoType type, int place) const { return run && run->type == type && run->place == place; }
    // The user's last key was Return.
    bool hasBegunLine() const { return run && run->hasNewLine; }
    // For what comes by and by of a command that begins now, whatever the user changes meanwhile. It counts
    // once it has changes.
    void add(std::unique_ptr<UndoStep> step);
    // It is taken back with the newest one, and what was taken back before is over. Without a step that could
    // bring anything back it is dropped.
    void addToNewest(std::unique_ptr<UndoStep> step);
    void forget(int place);
    void leaveFile();
    // The document holds something else: steps that say what stands where are over.
    void contentReplaced();
    void clear();

    // What the document holds now is saved.
    void contentSaved();
    void contentChanged();
    // All changes since then were taken back. False when some of them belong to no step.
    bool isAsSaved() const { return stepsSinceSaved == 0; }

    std::chrono::milliseconds typingPause = std::chrono::seconds(3); // that ends a run
    // For steps before the last ones, which stay whatever they hold. The option MaxUndoSize can raise it.
    std::size_t budget = MachineMemory() / 8;

private:
    friend class UndoScope;

    using Steps = std::vector<std::unique_ptr<UndoStep>>;
    struct Run
    {
        UndoType type;
        int place;
        bool hasNewLine = false;
        std::chrono::steady_clock::time_point lastChange = {};
    };

    // From the beginning of the outermost scope to its end.
    struct OpenChange
    {
        std::size_t firstStep; // the first of those that become one
        int command;           // that they are of; 0 when nobody has said
        bool hasNewSteps = false;
        bool hasChanged = false; // what the newest step is of
        bool isNoted = false;    // somebody has said that the document changes, maybe without a step
        // What a deletion brings with it, such as the end of the formula that it has emptied, is taken back
        // with it.
        bool goesOnDeleting = false, joinsDeletion = false;

        bool hasBegun() const { return hasNewSteps || hasChanged || isNoted; }
    };

    static bool isAnyPossible(Steps const& steps);
    // The last that is possible; null without one. Behind it are only those that wait.
    UndoStep const* last(Steps& steps);
    bool goesOn(UndoType type, int place) const;
    bool exchangeLast(Steps& from, Steps& to);
    void joinUndone(UndoStep const& whole);
    void closeChange();
    // All from that one on become one.
    void joinSteps(std::size_t first);
    void dropOldSteps();

    Steps done, undone; // the newest are the last
    std::optional<Run> run;
    int lastCommand = 0; // that the newest step is of; 0 when nobody has said
    std::optional<OpenChange> openChange;
    bool isExchanging = false;
    std::optional<int> stepsSinceSaved; // below 0 behind Undo; none where they don't tell what has changed
};

// A change from beginning to end. Where nothing has changed by then, nothing is recorded.
class UndoScope
{
public:
    using StepMaker = std::function<std::unique_ptr<UndoStep>()>;

    // All that is recorded until it ends is one step. A command that goes on later has a number: as long as
    // nothing else is changed in between, that becomes part of the same step.
    explicit UndoScope(UndoHistory& history, int command = 0);
    // Typing goes on with the run that is open in the same place; otherwise `record` makes a step of what is
    // there before the change. Without a step the change can't be taken back. What changes nothing ends the
    // run.
    UndoScope(UndoHistory& history, UndoType type, int place, StepMaker const& record);
    ~UndoScope();
    UndoScope(UndoScope const&) = delete;
    UndoScope& operator=(UndoScope const&) = delete;

    // What goes on with a run counts as a change.
    bool hasChange();
    // Takes back what was recorded since it was opened.
    void cancel();

private:
    UndoHistory* const history; // null while a step is exchanged
    std::size_t const formerSteps;
    bool const isOutermost;
    UndoStep const* step = nullptr;
    std::optional<bool> isChanged; // once somebody has asked
    std::optional<UndoType> type;  // of what is being changed; none of a whole
};
