// Threads with loops of their own for the toolkit's sound and speech: they go on while the program is busy.
// To open a voice takes seconds, which must not silence the sounds. For this folder's sources only.
#pragma once

#include <functional>

enum class DeviceThread
{
    Sound,
    Speech
};

// In the order of the calls.
void CallOnDeviceThread(DeviceThread thread, std::function<void()> function);
// Waits a moment until it is done; a device that does not answer may come to it later.
void RunOnDeviceThread(DeviceThread thread, std::function<void()> function);
// Waits until it is done, however long that takes.
void FinishOnDeviceThread(DeviceThread thread, std::function<void()> const& function);
// For the end of the program. False when one still waits for its device: it holds what the toolkit needs to
// end.
bool EndDeviceThreads();
