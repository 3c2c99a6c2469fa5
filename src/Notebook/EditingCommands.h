// What keys, clicks and commands do to a notebook.
#pragma once

#include "Options/CommandTypes.h"

#include <string_view>

class DesktopEvent;
class Notebook;
struct Cell;
struct CommandRecord;

void InitEditingCommands();

// False when the notebook has no use for the key.
bool HandleNotebookKey(Notebook& notebook, DesktopEvent const& event);
// Any command on the notebook or its selection, also where no window shows it; answers whether it did
// anything.
bool DoNotebookCommand(Notebook& notebook, CommandRecord const& record);
// Commands from InsertChar to Dump. The cell around the caret has the first say; at gaps, on selected cells
// and where the caret would leave its cell the notebook has. Answers how many repetitions were left.
int DoEditingCommand(Notebook& notebook, CommandOrOption command, int count = 1);
// Whether text can be typed at the selection. At a gap a new cell is made for it.
bool PrepareTyping(Notebook& notebook);
void TypeTextAtSelection(Notebook& notebook, std::u16string_view text);
// Before that is pasted: words go on behind the formula that a key has made of others, as typed ones do.
void LeaveFormulaForText(Notebook& notebook, std::u16string_view text);
// Whoever goes on elsewhere has ended the formula that he types in a sentence: its full stop goes over to
// that, as in front of a blank. False where nothing does.
bool EndTypedFormula(Notebook& notebook);
// The next Right there ends that, if anything, and stays in the text.
void NoteWorkedHere(Notebook& notebook);
// The last command has only led elsewhere, as the key for an exponent into one that is there: back from
// there. False after any other.
bool TakeBackCaretJump(Notebook& notebook);
// The user did something else since Escape: no letter behind it begins a name.
void ForgetAliasToCome();
// New cells lead the caret on that stands between cells, and what Escape has begun there goes along.
void LeadCaretBelow(Notebook& notebook, Cell& cell);
