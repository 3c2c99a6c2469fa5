// What kernels ask of the program itself beside their packets.
#pragma once

class SYLink;

// Hears the messages of every link to a kernel.
void ReceiveKernelMessage(SYLink* link, int code, int argument);
// A kernel wants the program to quit. Who was set here hears it, and asks about unsaved work as ever.
void QuitForKernel();
void SetQuitRequest(void (*request)());
