// Texts that tell how a kernel is started, with the names of what differs between machines in backquotes.
// Every template may name the directories, the user and the machine; other names stay as they are.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

using LaunchValues = std::vector<std::pair<std::string_view, std::string>>;

// The words for the link library. A value never makes two of one.
std::vector<std::string> FillLinkArguments(std::string_view text, LaunchValues const& values);
// For a shell, which reads each value as it is, whatever stands in it.
std::string FillShellCommand(std::string_view text, LaunchValues const& values);
// A word that such a command hands on to the shell of another machine. There "~/" is the home directory.
std::string WordForShellThere(std::string const& value);
