// The kernel asks the user for an expression or a text.
#pragma once

#include "Kernels/Packets/PacketOrigin.h"

#include <string>

enum class InputKind
{
    Expression,
    Text
};
// The answer goes back as soon as the user gives it; an expression that is not given aborts the evaluation.
void AskForInput(PacketOrigin const& origin, InputKind kind, std::u16string const& question);
// The task that asked is done, or its kernel has gone.
void CloseInputDialog(Kernel const& kernel);
