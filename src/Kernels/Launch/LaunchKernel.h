// How kernels come and go.
#pragma once

#include "Kernels/Kernel.h"

// Starts the evaluator of that name and queues what a new kernel has to hear. Null, after a message, when it
// can't be started. A command that a notebook has brought along is shown to the user first.
Kernel* LaunchKernel(char const* name, LivePlace const& asker);
// There is always "None".
bool IsConfigured(char const* name, LivePlace const& asker);
// Whether values that are only shown may start it. Not when the user would have to allow it first, nor when
// it ended as soon as it was started: then it waits until he evaluates something himself.
bool StartsForValues(char const* name, LivePlace const& asker);
void NoteFailedStart(char const* name);
// A kernel that has started this program to be served, by the words of the command line. False, after a
// message, when it can't be reached. When it goes, the program goes too.
bool ConnectParentKernel(std::vector<std::string> const& words);
bool HasParentKernel();
bool IsParentKernel(Kernel const& kernel);
constexpr char ParentKernelName[] = "$ParentLink";
inline bool StaysWithoutParent = false; // then it does not
// Those that are to run whenever the program does.
void AutoStartKernels();
