// How the program ends: by the menu, a signal, the session's end, or with its last window. No document is
// lost.
#pragma once

// From any thread and from signals: the main loop sees to it.
void RequestQuit();
// An idle task.
void HandleQuitRequest();
// Before the session ends, or when it is only saved: nothing closes. False when the user wants to go on.
[[nodiscard]] bool SaveForLogOut();
void InitQuitCommands();
