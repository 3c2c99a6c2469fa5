// What comes from a notebook from elsewhere comes as plain characters, which show all that was there, until
// the user has agreed to that notebook.
#pragma once

class Clipboard;
class Notebook;
struct Cell;

// False where it may come as it is: among such notebooks, too.
bool TakeAsCharacters(Notebook const& target, Clipboard const& copied, Clipboard& plain);
// Copies with their styles' names alone. Pictures stay, and other graphics become some.
void TakeAsCharacters(Clipboard const& foreign, Clipboard& plain);
// Whatever it holds comes to life nowhere.
void BecomeCharacters(Cell& cell);

// The same for a text that spells cells, and for docked ones, but what shows all that it calls stays.
void KeepWhatShows(Clipboard& spelled);
// Cells come from a program that the user runs himself: texts and results that hold no code stay as they are.
void LeaveCodeOut(Clipboard& offered);
// Those of others could hide the cell, cover its neighbours, or have it evaluated when its notebook opens.
// The name of its kernel stays, which says in which language it is written.
void DropOptions(Cell& cell);
