// Shows the report that waits: its text, and how old it is.
#pragma once

#include "Foundation/Errors/Messages.h"

// With `modal` it returns when the dialog is closed. During start-up the user may also give up, which the
// application's quit handler hears.
void OpenErrorsDialog(bool modal);
// What it tells has not been put away yet.
bool IsErrorsDialogOpen();
// Fills it anew when it is open.
void RefreshErrorsDialog();
// When what it tells is over.
void WithdrawReport(MessageNumber number);
