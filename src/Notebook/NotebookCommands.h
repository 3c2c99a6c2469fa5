// Hands the functions of the notebook's commands, and the rules by which they run, to the dispatcher.
#pragma once

void InitNotebookCommands();
