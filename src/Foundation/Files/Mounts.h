#pragma once

#include <string>

// The first folder on the way to the path where other computers or programs answer for the files, or what can
// be pulled out; empty for a path on the disks of this computer. Asks none of them.
std::string MountOfOthers(std::string const& path);
