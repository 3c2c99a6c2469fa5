// Notebooks of version 2: lines of text, in which each cell begins with a header.
//
//     (*^
//     ::[	frontEndVersion = "…";]
//     :[font = section; startGroup]
//     A title
//     :[font = input; endGroup]
//     1 + 1
//     ^*)
#pragma once

#include <string>
#include <string_view>

inline constexpr std::string_view Version2Start = "(*^";

// The same cells as the text of a notebook. Empty for what is no such file.
std::string NotebookTextOfVersion2(std::string_view file);

// "smalltext" is "SmallText" today.
std::string Version2StyleNameToCurrent(std::string_view name);
std::string CurrentStyleNameToVersion2(std::string_view name);
