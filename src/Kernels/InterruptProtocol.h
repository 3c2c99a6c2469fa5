// How a running evaluation is interrupted, aborted, or left for a subsession. Commands and packets set what
// is wanted; the service carries it out as soon as the kernel can hear it.
#pragma once

#include <string>

class Kernel;

struct InterruptProtocol
{
    bool wantsInterrupt = false;
    bool wantsAbort = false;
    bool wantsSubsession = false;
    bool wantsReturn = false; // from the subsession that is open
    bool wantsInputDialog = false;

    bool isInterruptSent = false; // its menu is awaited
    bool isAtMenu = false;
    std::string menuAnswer; // "c", "a", "i", "exit"

    void clear() { *this = {}; }
};

// The next step, if one is due. False when the kernel has gone.
bool ServeInterrupts(Kernel& kernel);
