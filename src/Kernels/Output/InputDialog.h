// The kernel asks the user for an expression or a text.
#pragma once

#include "Foundation/Geometry.h"
#include "Kernels/Packets/PacketOrigin.h"

#include <string>

enum class InputKind
{
    Expression,
    Text
};
// The answer goes back as soon as the user gives it; an expression that is not given aborts the evaluation.
// The kernel may say how large the dialog is to be.
void AskForInput(PacketOrigin const& origin, InputKind kind, std::u16string const& question, Point size = {});
// The task that asked is done, or its kernel has gone.
void CloseInputDialog(Kernel const& kernel);
