// The dialogs in which notebooks, texts and pictures are chosen. They begin in the folder of the last one.
#pragma once

#include "Export/ExportForms.h"
#include "Files/Opening/FileFilters.h"

enum class FileUse
{
    Open,
    Import,
    ImportPictures
};
struct ChosenFile
{
    std::string path;
    FileAction action; // of a kernel; without one the program reads the file itself
};
// None when the user has cancelled.
std::vector<ChosenFile> AskForFiles(FileUse use, DesktopWindow* window);

struct SaveChoice
{
    std::string path; // empty when the user has cancelled
    ClipboardFormat form = BestClipboardFormat;
    FileAction action; // of a kernel
};
// A file that is there already is replaced only after a question. The ending that the user writes says more
// than the form chosen in the list.
SaveChoice AskWhereToSave(Notebook& notebook, std::vector<SavedForm> const& forms, FileDialog dialog);
// The same for the whole notebook; its own form, Best, comes first.
SaveChoice AskForNameOf(Notebook& notebook);
