// Disks that fall silent, as those of a network do. Whoever asks such a disk waits as long as it does, so the
// main thread asks here before it looks at a file that may lie anywhere.
#pragma once

#include <functional>
#include <string>

// Whether the disk answers soon, be there a file of that name or not. One that has not answered yet is out of
// reach at once, until it does.
bool IsInReach(std::string const& path);

// The same for any work that only looks. It then ends by itself, so it holds all that it uses.
bool EndsSoon(std::function<void()> look);

// What waits for the disk, on a thread. Tests have disks of their own.
std::function<void(std::string const& path)>& DiskQuestion();
