// The notebooks that show a kernel's debugger: its controls, the stack and the list of breakpoints.
#pragma once

class Kernel;
class Notebook;

enum class DebuggerWindow
{
    Tools,
    Stack,
    Breakpoints
};
// Opens it when the kernel has none. Null when that can't be.
Notebook* OpenDebuggerWindow(Kernel& kernel, DebuggerWindow which);
// After the settings have changed, or a kernel was started: those that are to show do, others don't.
void UpdateDebuggerWindows();
// The user closes one: it stays away until it is asked for again, and opens then where it was.
void NoteDebuggerWindowClosing(Notebook& notebook);
// The kernel goes.
void CloseDebuggerWindows(Kernel& kernel);
void ClearDebuggerStack(Kernel& kernel);
