// What a notebook is called, in the title of its window and in menus and lists.
#pragma once

#include "Foundation/NString.h"

class Notebook;

enum class TitleUse
{
    Name,  // in a list
    Menu,  // with marks that tell what goes on
    Window // the same, where WindowTitle may ask for no title at all
};
NString NoteWindowTitle(Notebook& notebook, TitleUse use);
// Whether the title says that something would be lost.
bool ShowsModifiedMark(Notebook& notebook);
