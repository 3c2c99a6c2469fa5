// When notebooks were changed last, in this run of the program.
#pragma once

class Notebook;

// In seconds since 1900; 0 for one that nobody has changed.
double NotebookChangeTime(Notebook const& notebook);
// How long ago that was, whatever the clock was set to since then.
double SecondsSinceChange(Notebook const& notebook);
void NoteNotebookChange(Notebook const& notebook);
void ForgetNotebookChange(Notebook const& notebook);

// What was only chosen with controls since the notebook was read or saved: it is saved with the notebook, and
// worth keeping, but not worth a question.
bool HoldsChosenValues(Notebook const& notebook);
void NoteChosenValue(Notebook const& notebook);
void ForgetChosenValues(Notebook const& notebook);
// Names all that until it is saved; 0 for none.
int ChosenValues(Notebook const& notebook);
// What came of a choice among those only now. A file that was written meanwhile lacks it, which nobody
// expects.
void NoteLateValue(Notebook& notebook, int chosen);
