// Saves that end by themselves. On a slow disk whoever types on gets his keys back: the file is written
// beside him, and the notebook stays changed. One that was stopped may reach its file all the same.
#pragma once

#include "Files/FileText.h"

#include <atomic>
#include <functional>
#include <optional>
#include <string>

class Notebook;

// Runs on a thread and holds all that it uses.
using WriteFile = std::function<FileWriting(std::atomic<bool> const& isGivenUp)>;

// Why nothing was saved there.
void ReportFailedSave(std::string const& path, FileWriting const& writing);
// Nothing when it has failed, which is told whenever it happens, when the user stops it, and when it goes on
// by itself: only with the notebook whose own file it is.
std::optional<FileStamp> SaveInBackground(Notebook* notebook, std::string const& path, WriteFile write);
// Before the file is read or written again. False when the user gives it up.
bool AwaitBackgroundSave(Notebook const& notebook);
// Before the notebook goes.
void EndBackgroundSave(Notebook const& notebook);
// What such a save has left in the file; nothing as long as it may still do so.
std::optional<FileStamp> VersionOfBackgroundSave(Notebook const& notebook);
