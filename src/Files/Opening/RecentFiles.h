// The files that were opened or saved last, as the global option NotebooksMenu keeps them for the menu.
#pragma once

#include <string>
#include <vector>

// The newest becomes the last. As many stay as the user wants to see.
void AddToRecentFiles(std::string const& path);

void InitRecentFiles();
