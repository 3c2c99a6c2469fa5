// How a running evaluation is interrupted, aborted, or left for a subsession. Commands, packets and the
// dialog set what is wanted; the service carries it out as soon as the kernel can hear it.
#pragma once

#include "Foundation/System/MainLoop.h"
#include "Kernels/KernelTask.h"
#include "Platform/Dialogs/DialogItems.h"

#include <chrono>
#include <memory>
#include <string>

struct InterruptProtocol
{
    bool wantsInterrupt = false;
    bool wantsAbort = false;
    bool wantsSubsession = false;
    bool wantsReturn = false; // from the subsession that is open

    // A kernel hears nothing between two evaluations, so a message is repeated until it has worked.
    std::chrono::steady_clock::time_point nextMessage;
    std::unique_ptr<MainLoop::Timer> messageTimer;
    int unheardMessages = 0;
    static constexpr int PatientMessages = 50; // ten seconds; then the user hears of it

    bool isAtMenu = false;
    // At the menu: "c" to go on, "a" or "b" to abort, "i" for a subsession; for a blocked link also "r" to
    // try again, "k" to close it, "exit". Empty while nothing was chosen.
    std::string menuAnswer;

    void clear() { *this = {}; }
};

class DesktopWindow;
class ItemDialog;
struct KernelRef;
// The steps that are due. False when the kernel has gone.
bool ServeInterrupts(KernelRef kernel);
// Ends what the kernel evaluates, also where its debugger has halted.
void AbortEvaluation(Kernel& kernel);
// Takes back all that has not begun, but for what a new kernel has to hear.
void ClearQueue(Kernel& kernel);

// Asks what to do with a kernel that is at its menu; a kernel blocked in a link call has more choices.
enum class InterruptKind
{
    Ordinary = 1,
    LinkRead = 3,
    LinkWrite = 4,
    LinkConnect = 5
};
void ShowInterruptDialog(InterruptKind kind, Kernel& kernel);
void CloseInterruptDialog(Kernel& kernel);

// Questions of kernels. They belong to the window of what is evaluated, and stay in front of it.
DesktopWindow* WindowThatAsks(Kernel& kernel);
// Null while it asks nothing of that kind.
ItemDialog* QuestionOf(Kernel const& kernel, DialogID dialog);
// Several kernels may ask at a time.
void PutKernelIntoTitle(ItemDialog& dialog, KernelRef const& kernel);
