// A running evaluation opens a session of its own: cells are evaluated inside of it until it returns.
#pragma once

class Kernel;
struct KernelTask;

// The task becomes a level, whose queue is served from now on.
void OpenSubsession(Kernel& kernel, KernelTask& task);

void InitSubsessionPackets();
