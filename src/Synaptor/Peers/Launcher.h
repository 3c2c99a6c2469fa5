// Starts programs with one end of a link.
#pragma once

#include "Synaptor/Peers/Descriptor.h"

#include <sys/types.h>

// Starts the command, split into words like SYStringToArgv, without a shell. 0, or the link error. With a
// descriptor for its errors the program ends together with the calling thread.
int LaunchProgram(const char* command, int errors, Descriptor& socket, pid_t& process);

// The end that the program that started this one has left; 0, or the link error.
int TakeParentSocket(Descriptor& socket);
bool HasParentSocket();
