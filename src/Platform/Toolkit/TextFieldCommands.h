// Text fields take the commands that they know before any document does. For the sources of this folder only.
#pragma once

#include "Options/CommandTypes.h"

// Whether a text field has the focus and knows the command.
bool DoTextFieldCommand(CommandOrOption command);
