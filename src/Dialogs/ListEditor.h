// The dialog in which an option that is a list is edited entry by entry: folders to search, aliases, fonts,
// kernels, files of a menu.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/CommandTypes.h"

bool HasListEditor(CommandOrOption option);
// The list as the user wants it, also in the place of None and Automatic; null when he has given up. Entries
// that make no sense for the option stay as they are.
ExprRef EditOptionList(CommandOrOption option, ExprObject const* value);

// The kernels that the user has configured, in his settings.
bool ConfigureKernels();
