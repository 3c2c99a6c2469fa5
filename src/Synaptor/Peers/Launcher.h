// Starts programs with one end of a link.
#pragma once

#include "Synaptor/Peers/Descriptor.h"

#include <sys/types.h>

// Starts the command, split into words like SYStringToArgv, without a shell. 0, or the link error.
int LaunchProgram(const char* command, Descriptor& socket, pid_t& process);

// The end that the program that started this one has left; 0, or the link error.
int TakeParentSocket(Descriptor& socket);
bool HasParentSocket();
