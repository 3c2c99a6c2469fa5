// Hands the functions of the notebook's commands, and the rules by which they run, to the dispatcher; and
// says what menus show of them.
#pragma once

#include "Foundation/NString.h"
#include "Options/CommandTypes.h"

class Notebook;
struct MenuCommandRecord;

void InitNotebookCommands();
// Whether DoNoteCommand knows it; other commands are for the window or the whole program.
bool IsNoteCommand(NMenuCommand command);

enum class ItemMark
{
    None,
    On,
    Mixed // for a part of what is selected
};
// The title of an item that says what it would do now; empty where the menu's own holds.
NString TitleOfCommand(Notebook& notebook, MenuCommandRecord const& record);
// Whether what the command sets holds already.
ItemMark MarkOfCommand(Notebook& notebook, MenuCommandRecord const& record);
