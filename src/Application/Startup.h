// The program from its first word to the main loop, and back.
#pragma once

// Answers the status with which the process ends.
int RunProgram(int argumentCount, char** arguments);
// Afterwards, when all is saved.
[[noreturn]] void EndProgram(int status);
