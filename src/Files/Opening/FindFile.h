// Files that are known by a name only: looked for along the directories of an option, and asked for when they
// are nowhere.
#pragma once

#include "Options/CommandTypes.h"

#include <string>

// What cannot be found out counts as there: who reads such a file is shown the wait, and can give up.
bool IsFileOrOutOfReach(std::string const& path);
// An absolute name stays itself. Tokens stand for their directories. Empty when there is no such file.
std::string FindFileInPaths(std::string const& name, StyleOption paths);
// The user shows where it is now, beginning in the folder. Empty when nobody knows.
std::string AskForFile(std::string const& name, std::string const& folder);
