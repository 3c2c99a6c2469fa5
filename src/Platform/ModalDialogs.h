// Dialogs that block the other windows, seen from what has to wait for their end.
#pragma once

bool IsModalLoopRunning();
// Shows the user what he has to answer first.
void BringModalDialogForward();
