#pragma once

// The commands of the menu Debugger, and the values by which its windows show what they show.
void InitDebuggerCommands();
