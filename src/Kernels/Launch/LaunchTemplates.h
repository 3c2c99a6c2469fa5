// Texts that tell how a kernel is started, with the names of what differs between machines in backquotes.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

using LaunchValues = std::vector<std::pair<std::string_view, std::string>>;

// Puts the values where their names stand; other names stay.
std::string FillLaunchTemplate(std::string_view text, LaunchValues const& values);
// The directories, the user and the machine, which every template may name.
std::string FillLaunchTemplate(std::string_view text);
