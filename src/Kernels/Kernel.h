// A kernel: a program at the other end of a link that evaluates what cells hold. It is made of parts, each
// with the room that uses it.
//
// Kernels and tasks may end whenever a packet is served. Nobody keeps a pointer to one across a call that may
// do so: KernelRef and TaskRef look it up again.
#pragma once

#include "Kernels/Debugger/Debugger.h"
#include "Kernels/InterruptProtocol.h"
#include "Kernels/KernelLinks.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Launch/EvaluatorConfig.h"
#include "Kernels/Output/KernelOutput.h"
#include "Kernels/Packets/PointerTooltip.h"
#include "Kernels/Packets/SuspendedScreenUpdates.h"
#include "Kernels/Queue/SentSettings.h"
#include "Kernels/Symbols/SymbolTable.h"

#include <chrono>
#include <memory>
#include <span>
#include <sys/types.h>

// Where a kernel says its prompts.
enum class PromptPlace
{
    None,          // it has not begun yet
    Unknown,       // it has not answered an input yet
    BehindAnswers, // as it should
    BeforeAnswers
};

class Kernel
{
public:
    explicit Kernel(char const* name);
    ~Kernel();

    int const number; // unique in this run of the program
    char const* name; // of the evaluator, interned

    EvaluatorConfig config;
    std::string
        startedProgram; // as ProgramToStart has told; after a change that the user has heard of, the new one
    KernelLinks links;
    InterruptProtocol interrupt;
    KernelOutput output;
    SentSettings sent;
    Debugger debugger;
    SuspendedScreenUpdates suspendedScreenUpdates;
    PointerTooltip pointerTooltip;
    std::unique_ptr<SymbolTable> symbols; // null until the kernel has told of some
    std::string cellContext = "Global`";  // in which it works

    KernelTask root;          // the outermost level
    int dialogDepth = 0;      // subsessions that are open
    bool isStartingUp = true; // nothing was evaluated yet
    std::unique_ptr<MainLoop::Timer> startTimer;
    PromptPlace promptPlace = PromptPlace::None;
    bool isReadyForDynamics = false;
    bool knowsBoxes = true;     // old kernels do not
    ExprRef returnValue;        // of the last request
    SYLink* calledOn = nullptr; // the link on which it has called the program, and waits
    pid_t process = 0;          // that a login script has started; 0 for none
    std::chrono::steady_clock::time_point lastContextUpdate = std::chrono::steady_clock::now();

    // Where output goes that has no notebook of its own; without a window until it is shown.
    Notebook& notebook();

    // The innermost level that is open; its queue is served.
    KernelTask& level();
    // The first of that queue; null when there is nothing to do.
    KernelTask* currentTask();
    bool isEvaluating();

private:
    LiveOwner<Notebook> ownNotebook;
};

struct KernelRef
{
    KernelRef() = default;
    explicit KernelRef(int number) : number(number) {}
    KernelRef(Kernel const& kernel) : number(kernel.number) {}
    KernelRef(Kernel const* kernel) : number(kernel ? kernel->number : 0) {}

    Kernel* get() const; // null when it has gone
    Kernel* operator->() const { return get(); }
    Kernel& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }
    friend bool operator==(KernelRef const&, KernelRef const&) = default;

    int number = 0;
};

std::span<std::unique_ptr<Kernel> const> Kernels();
enum class Launch
{
    Never,
    IfNeeded
};
// By the name of its evaluator; null for the name "None", or when it can't be started.
Kernel* FindKernel(char const* name, Launch launch, LivePlace const& asker = {});
// As the option Evaluator of the cell or the notebook says, interned. A result whose kernel nobody knows by
// that name, as on another machine, belongs to the notebook's.
char const* EvaluatorAt(LivePlace const& place);
// The one of that name.
Kernel* KernelForPlace(LivePlace const& place, Launch launch);

// Has no link: through it the program does itself what kernels ask for. It is not among the others.
Kernel& KernelWithoutLink();

Kernel& AddKernel(char const* name);
// The user calls their evaluators otherwise, all at once, as two may swap names; they keep what they know.
// Names are interned.
void RenameKernels(std::function<char const*(char const*)> const& nameNow);
// Closes its links and ends all of its tasks.
void RemoveKernel(Kernel& kernel);
