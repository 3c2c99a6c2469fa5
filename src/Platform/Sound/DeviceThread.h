// A thread with a loop of its own for the toolkit's sound and speech: they go on while the program is busy,
// and what takes seconds to open holds nobody up. For this folder's sources only.
#pragma once

#include <functional>

// In the order of the calls.
void CallOnDeviceThread(std::function<void()> function);
// Waits until it is done.
void RunOnDeviceThread(std::function<void()> const& function);
// For the end of the program.
void EndDeviceThread();
