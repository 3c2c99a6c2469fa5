// Shuts a new process out of the files of the user.
#pragma once

// Leaves a process, and all that it starts, the programs and libraries of the system to read and one folder
// to write in; without effect where the kernel cannot do that. For the moment between fork and exec.
void KeepToOwnFiles(char const* folder);
