// File names that stay valid when the installation or the user's home moves: short words in them, such as
// "~~userbase", stand for directories.
#pragma once

#include "Resources/Paths.h"

// Every token replaced by its directory; what cannot be expanded stays as written.
std::string ExpandDirectoryToken(std::string_view path, std::string_view subpath = {});
std::optional<std::string> ExpandAndCheckPath(std::string_view path, std::string_view subpath,
                                              AccessMode mode);

// The existing directories that these paths name; "~~wildcard" stands for every subdirectory.
std::vector<std::string> ExpandFileNameTokens(std::vector<std::string> const& paths,
                                              std::string_view subpath = {});

// While a notebook's file is being evaluated, ".~" is its directory.
void SetEvaluationDirectory(std::string directory);
