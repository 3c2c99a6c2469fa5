// Maxima, the program that does algebra for the kernel that comes along.
#pragma once

#include <string>

// QUORKERNEL_ALGEBRA names another one, for tests and for whoever has it elsewhere. Empty: there is none.
std::string AlgebraProgram();
bool IsAlgebraInstalled();
