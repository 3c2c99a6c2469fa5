// How a kernel is started and spoken to. The option EvaluatorNames holds one for each name.
#pragma once

#include <string>
#include <vector>

struct EvaluatorConfig
{
    std::string name;
    bool isLocal = true;
    bool usesPackets = true; // false for a program that is sent plain expressions
    bool translatesReturns = false;
    bool appendsNameToLabels = false;
    bool startsWithProgram = false;
    std::string executable = "QuorKernel";
    std::string linkArguments; // with the placeholders of launch templates; empty for the usual ones
    std::string loginScript;
};
