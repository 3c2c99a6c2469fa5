// Explains something that the user has just run into, and offers not to do so again.
#pragma once

#include "Options/CommandTable.h"
#include "Platform/Dialogs/DialogItems.h"

// Whether to go on. The option turns the explanation off; with `shown` it comes once in a run, and whoever
// set it clears it after a refusal that is to be asked about again.
bool EducationalDialog(DialogID id, StyleOption option = {}, bool* shown = nullptr);
