// What a kernel was told last of the settings that concern its answers: a setting is sent again only when it
// has changed.
#pragma once

#include "Expressions/ExprObject.h"

class Kernel;
struct KernelTask;

struct SentSettings
{
    ExprRef cellContext; // null for Global`
};

// Queues the first setting that the kernel does not know yet in front of the task; false when it knows all.
bool QueueChangedSetting(Kernel& kernel, KernelTask& task);
