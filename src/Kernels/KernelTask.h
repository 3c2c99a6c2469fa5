// What a kernel has to do: a tree of tasks. The children of a level are its queue, of which the first one
// runs or comes next. A subsession makes a level of the task that opened it.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Cells/LivePlace.h"
#include "Editing/Actions/Templates.h"
#include "Expressions/ExprObject.h"
#include "Foundation/CountedObject.h"
#include "Kernels/Output/TaskOutput.h"
#include "Kernels/Queue/EvaluationMarks.h"
#include "Kernels/Queue/ReplacedStyles.h"
#include "Notebook/LaterEdits.h"

#include <chrono>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <variant>
#include <vector>

class SYLink;
class Kernel;

// What is sent: by itself the cell's content, or a text to be read as input, boxes, an expression, or
// whatever the function writes.
using TaskContent =
    std::variant<std::monostate, std::string, BoxSlot, ExprRef, std::function<void(Kernel&, SYLink*)>>;

// Of a variable of the kernel, by a control.
struct VariableSetting
{
    ExprRef variable, before, since;
};

struct KernelTask final : PooledObject
{
    KernelTask();
    ~KernelTask() override;
    KernelTask(KernelTask const&) = delete;
    KernelTask& operator=(KernelTask const&) = delete;

    // Settings, dynamic values, epilogs: makes no cells of its answer.
    struct Background
    {};
    // A new kernel sends it by itself.
    struct FirstPrompt
    {};
    // Of a button or an event function.
    struct Action
    {
        LivePlace button; // nowhere for an event function
    };
    // Evaluates the cell; answers become cells below it.
    struct WholeCell
    {};
    // Evaluates what is selected in the cell, and puts the answer in its place.
    struct SelectedPart
    {
        RememberedSelection selection = {};
        SelectionAfterInsert placement = SelectionAfterInsert::After; // of the selection, by the answer
        bool keepsCopyOfCell = false;                                 // with the first answer
    };
    // Of the cell, or of what is selected in it, into another form.
    struct Conversion
    {
        std::string form;
        int command = 0; // the serial of the first of all that were asked for at once
        SelectedPart part;
    };

    template <class Kind>
    bool is() const
    {
        return std::holds_alternative<Kind>(kind);
    }
    // Its input has a number, and is answered by cells or text.
    bool isEvaluation() const { return is<WholeCell>() || is<SelectedPart>(); }
    // Null for one that has no use for a selection.
    SelectedPart* selectedPart();
    SelectedPart const* selectedPart() const { return const_cast<KernelTask*>(this)->selectedPart(); }
    // Whose action it is; nowhere for any other task.
    LivePlace button() const;

    int const serial; // unique in this run of the program

    std::variant<Background, FirstPrompt, Action, WholeCell, SelectedPart, Conversion> kind;
    LivePlace place;         // where it evaluates
    int object = 0;          // the number of the box that asks; 0 for none
    bool isOutdated = false; // the box has a newer value than this will give
    TaskContent content;
    // Of a cell of text with formulas: these as the kernel has written them, and then all of it.
    std::vector<std::optional<std::u16string>> formulas;
    std::optional<std::u16string> text;

    // How it stands.
    bool isLevel = false;
    bool isStarted = false;
    bool closesWhenEmpty = false; // a level that is left when its queue has emptied

    // What is asked of it.
    bool needsSettings = false;     // the kernel hears first of settings that have changed
    bool hasSettings = false;       // and has
    bool isUsersAct = true;         // counts as an evaluation of the user, and shows in the window's title
    bool replacesOldOutput = false; // of the cell, with the first answer
    bool labelsCell = true;         // the cell is still what was sent
    bool updatesContexts = false;   // when it is done, whatever the time since the last update
    bool outlastsAborts = false;    // a new kernel has to hear it, whatever the user stops
    // An act of the user's comes in its turn: what he has set since he asked for it, which the kernel has
    // heard at once, counts after it.
    bool isInTurn = false;
    std::vector<VariableSetting> settingsSince;
    int chosenValues = 0; // among which it is, of its notebook; 0 for none

    // What has happened since it was started.
    std::chrono::steady_clock::time_point startTime;
    int packetCount = 0;                    // that have come from the kernel
    int packetsWithPrompt = 0;              // when a prompt came that may not be the end; 0 for none
    std::optional<int> syntaxErrorPosition; // in characters, from the beginning of what was sent
    bool hasSyntaxError = false;
    LiveRef<Notebook> selectedNotebook = nullptr;   // by it; the user may be in another one
    bool bringsControls = false;                    // for game controllers, which work in what is selected
    std::unique_ptr<ReplacedStyles> replacedStyles; // of old output; null when there was none

    std::optional<CellEvaluationMark> cellMark;
    std::optional<NotebookEvaluationMark> notebookMark;
    TaskOutput output;
    LaterEdits edits; // of the evaluation that it is part of
    // Gets the value that the kernel returns; without it the kernel's record keeps that.
    std::function<void(ExprRef)> receiveValue;
    int asker = 0;        // the number of the kernel that has it evaluated; 0 for none
    std::stop_source end; // for what goes on elsewhere for it

    int listedCell = 0; // the number of the cell under which TasksOfCell finds it
    KernelTask* parent = nullptr;
    std::list<std::unique_ptr<KernelTask>> queue; // takes no memory for those that hold none
};

// A task that may have ended by the time somebody looks again.
struct TaskRef
{
    TaskRef() = default;
    TaskRef(KernelTask const& task) : serial(task.serial) {}

    KernelTask* get() const; // null when it has ended
    KernelTask* operator->() const { return get(); }
    KernelTask& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }

    int serial = 0;
};

// At the level's end, or at its beginning.
KernelTask& AddTask(KernelTask& level, std::unique_ptr<KernelTask> task, bool isFirst = false);
// What it still holds takes its place in the queue.
std::unique_ptr<KernelTask> TakeTask(KernelTask& task);
// Those in the queues of all kernels whose place the cell is.
std::vector<KernelTask*> TasksOfCell(Cell const& cell);
// The task and all below it, each before what it holds. The function may not change the tree.
void ForEachTask(KernelTask& task, std::function<void(KernelTask&)> const& visit);
