// Links, numbers and values of other notebooks: cells name the files as seen from the folder of their
// notebook.
#pragma once

#include <functional>
#include <string>
#include <string_view>

// The whole path of what a name means; empty for one that stays as it is.
using NamedFile = std::function<std::string(std::string const& name)>;

// The text of a cell, with these files as seen from the folder, or by their whole paths where that is empty.
// Empty when no name changes.
std::string NameFilesFrom(std::string const& folder, std::string_view cellText, NamedFile const& fileOf);
