// What kernels add to the file dialogs: which files are offered, and what becomes of the chosen ones.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>
#include <vector>

class DesktopWindow;

enum class FileDialog
{
    Open,
    Import,
    ImportPictures,
    Save,
    SaveSelection,
    InstallSource,
    InstallConfirmation
};

// A function of the path and the notebook. Without a call the program does what it always does.
struct FileAction
{
    ExprRef call;
    std::string evaluator = "Automatic";

    explicit operator bool() const { return bool(call); }
};
void RunFileAction(FileAction const& action, std::string const& path, DesktopWindow* window);

struct FileFilter
{
    std::string label, extension; // of saved files, without the dot
    std::vector<std::string> patterns;
    FileAction action;
    ExprRef optionsNotebook; // Notebook[…], or the name of its file; null for none
};

// Item["label", action, "extension", patterns, option -> value…], or a list of them. False for an unknown
// dialog; what is no such item is passed over.
bool AddFileFilters(std::string_view dialog, ExprObject const* items);
std::vector<FileFilter> const& FileFiltersOf(FileDialog dialog);

// What kernels want done with files that end so, whatever filter the user has chosen. The last one that names
// the ending wins.
FileAction FindFileAction(FileDialog dialog, std::string_view path);
// The filter's own; those that only say where to look are looked up.
FileAction ActionOfFilter(FileFilter const& filter, std::string_view path);
