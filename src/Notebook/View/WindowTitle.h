// What a notebook is called, in the title of its window and in menus and lists.
#pragma once

#include "Foundation/String.h"

#include <string>

class Notebook;

// Of its file, "waves.nb", or the one that it has without a file.
std::string NameOfNotebook(Notebook const& notebook);

enum class TitleUse
{
    Name,  // in a list
    Menu,  // with marks that tell what goes on
    Window // the same, where WindowTitle may ask for no title at all
};
String NotebookTitle(Notebook& notebook, TitleUse use);
// Whether the title says that something would be lost.
bool ShowsModifiedMark(Notebook& notebook);
