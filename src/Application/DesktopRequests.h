// What the desktop asks of the program: to open documents, to show what goes on, to end with the session.
#pragma once

#include <string>
#include <vector>

void ConnectDesktop();

// From the command line, the file manager or another program. What can't be opened is told at the end.
bool OpenDocuments(std::vector<std::string> const& paths);
