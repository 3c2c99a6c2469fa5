// For programs that were launched and do not answer.
#pragma once

class SYLink;

// Ends the program and closes its link.
void SYEndProgram(SYLink* link);
// Its number; 0 for a link that has launched none.
int SYLinkProgram(SYLink const* link);
// False when the program has ended already.
bool SYSignalProgram(SYEnvironment* environment, int program, int signal);
// Asks all launched programs that still run to end, and ends those that don't within a second.
void SYEndPrograms(SYEnvironment* environment);
