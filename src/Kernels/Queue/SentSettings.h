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

// Queues what the kernel has to hear before the task, in front of it; false when it knows all.
bool QueueChangedSettings(Kernel& kernel, KernelTask& task);
