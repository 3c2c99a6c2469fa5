// Files that a notebook names as its own, with the option RelatedFilesMenu: a menu offers them, and those
// that are marked open and close together with it.
#pragma once

#include "Files/Opening/FileLists.h"
#include "Foundation/LiveRef.h"

class Notebook;

std::vector<ListedFile> RelatedFiles(Notebook const& notebook);
void OpenMarkedFiles(std::vector<ListedFile> const& files, LiveRef<Notebook> owner);

void InitRelatedFiles();
