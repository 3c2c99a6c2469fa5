// For those who start programs: to let them in, and to end them when they do not answer.
#pragma once

class SYEnvironment;
class SYLink;

// What a program on another machine has to know to reach this listener over TCP; it reads that line from its
// standard input when it is started with "-linkkey input". Null for other links.
const char* SYLinkKey(SYLink const* link);

// What programs that are launched from now on have as their standard error. They end when the calling thread
// does, also when it crashes; with -1 they go on by themselves, and keep the standard error of this program.
void SYWatchPrograms(SYEnvironment* environment, int errors);
// Ends the program and closes its link.
void SYEndProgram(SYLink* link);
// Its number; 0 for a link that has launched none.
int SYLinkProgram(SYLink const* link);
// False when the program has ended already.
bool SYSignalProgram(SYEnvironment* environment, int program, int signal);
// Asks all launched programs that still run to end, and ends those that don't within a second.
void SYEndPrograms(SYEnvironment* environment);
