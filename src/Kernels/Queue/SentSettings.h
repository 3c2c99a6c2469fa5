// What a kernel was told last of the settings that concern its answers: a setting is sent again only when it
// has changed.
#pragma once

#include "Expressions/ExprObject.h"

#include <array>

class Kernel;
struct KernelTask;

struct SentSettings
{
    static constexpr int Count = 18;
    std::array<ExprRef, Count> values; // null for what was never sent
};

// Queues in front of the task what the kernel has to hear before: settings that have changed, and what the
// cell itself wants evaluated first.
void QueueChangedSettings(Kernel& kernel, KernelTask& task);
