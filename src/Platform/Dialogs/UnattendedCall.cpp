#include "Platform/Dialogs/UnattendedCall.h"

#include "Foundation/ProgramState.h"

#include <utility>

static UnattendedCall* innermost = nullptr;

UnattendedCall::UnattendedCall() : outer(std::exchange(innermost, this))
{}

UnattendedCall::~UnattendedCall()
{
    innermost = outer;
}

void UnattendedCall::noteQuestion(std::string const& question)
{
    if (innermost)
        innermost->asked = question;
}

bool IsNobodyThere()
{
    return NoDialogMode || innermost;
}
