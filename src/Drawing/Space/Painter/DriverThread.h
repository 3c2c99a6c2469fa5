// The thread on which drivers work: none gives a context to a thread that has one of the toolkit's.
#pragma once

#include <functional>

// Runs the call there and waits for its end; what it throws comes here. The call leaves the program's own
// memory alone, but for blocks that it is given.
void RunOnDriverThread(std::function<void()> const& call);
// Does not wait.
void PostToDriverThread(std::function<void()> call);
