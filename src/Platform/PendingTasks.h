// Work that can wait and is done in small steps, so that the program answers meanwhile. Steps take turns:
// each task does one, then the next task has its own.
#pragma once

#include <functional>

struct PendingTask
{
    // Each answers whether the task is finished. Without a first step the next one begins it.
    std::function<bool()> nextStep;
    std::function<bool()> firstStep{};
    std::function<void()> completion{};
};

// In front of those that wait already. Answers a number for RemovePendingTask.
int AddPendingTask(PendingTask task);
void RemovePendingTask(int number, bool completes);

// False when there is nothing to do.
bool RunOnePendingTask();
