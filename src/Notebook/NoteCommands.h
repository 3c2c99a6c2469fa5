// What keys, clicks and commands do to a notebook.
#pragma once

#include "Cells/ContentSelection.h"
#include "Options/CommandNumbers.h"

#include <memory>
#include <string_view>

class MacEvent;
class NGraphics;
class Notebook;
struct cellRecord;

// False when the notebook has no use for it.
bool NoteKey(Notebook& notebook, MacEvent const& event);
// How many repetitions were left.
int NoteEditingCommand(Notebook& notebook, NMenuCommand command, int count = 1);
// At a gap it makes a new cell.
void NoteTypeText(Notebook& notebook, std::u16string_view text);
// In the cell's coordinates. What it gives gets the movements until the button is released.
std::unique_ptr<ContentPress> NoteClick(Notebook& notebook, cellRecord& cell, NPoint point, int clickCount,
                                        bool isExtending);

// In the cell's coordinates: its bracket and those of the groups that it is in.
void DrawCellBracket(NGraphics& graphics, cellRecord const& cell);
