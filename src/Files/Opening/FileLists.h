// Files that a menu offers, as options keep them: title -> {path, whether it is shown, marked, and counted}.
#pragma once

#include "Platform/Commands.h"

#include <string>
#include <vector>

struct ListedFile
{
    std::string title, path;
    bool isShown = true;
    bool isMarked = false;  // opened together with whoever has the list
    bool isCounted = false; // goes when there are too many
};
// What is no such entry is passed over.
std::vector<ListedFile> ReadFileList(ExprObject const* list);
ExprRef MakeFileList(std::vector<ListedFile> const& files);

// The newest first. The argument of each item is the place of its file in the list, from 1.
std::vector<MenuListItem> MenuItemsOfFiles(std::vector<ListedFile> const& files, CommandOrOption command);
// The one that such an item has chosen; null for none.
ListedFile const* ChosenFile(std::vector<ListedFile> const& files, CommandRecord const& record);
