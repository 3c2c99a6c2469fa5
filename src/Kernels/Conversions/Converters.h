// The programs that kernels register for pictures, and those that already run and get a single one.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <vector>

// From now on files go to them, and their packets are served.
void InitConverters();

// {the file, the pixels, options} for the function of a program that runs and listens there. It works on
// after the call. False when it can't be reached.
bool SendToRunningConverter(std::vector<std::string> const& linkWords, int function, ExprRef arguments);
