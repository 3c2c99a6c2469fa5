// Directories that the user's options name.
#pragma once

#include "Options/CommandTypes.h"

#include <string>
#include <vector>

// The paths of the option's value in the global style, tokens and all; none while there are no options yet.
std::vector<std::string> DirectoriesOfOption(StyleOption option);
// The first of them as the file system knows it, where new files belong; empty when the option names none.
std::string FirstDirectoryOfOption(StyleOption option);

// Sets the option for the front end to a file name, in which directories that may move are symbols.
void SetFileNameOption(StyleOption option, std::string const& path);
