// The commands that open dialogs.
#pragma once

void InitDialogCommands();
