// The open notebooks with their windows, and the end of the program when the last work is done.
#pragma once

#include <string>
#include <vector>

// The files named at launch; an untitled notebook when there are none.
void OpenFirstDocuments(std::vector<std::string> const& paths);
bool OpenDocument(std::string const& path);
void NewDocument();
void CloseAllDocuments();

// From anywhere, signals too: the next idle pass asks about unsaved work and ends the program.
void RequestQuit();
void HandleQuitRequest();

void InitDocumentCommands();
