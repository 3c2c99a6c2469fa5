// For programs that were launched and do not answer.
#pragma once

class SYLink;

// Ends the program and closes its link.
void SYEndProgram(SYLink* link);
