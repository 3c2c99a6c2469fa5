// When notebooks were changed last, in this run of the program.
#pragma once

class Notebook;

// In seconds since 1900; 0 for one that nobody has changed.
double NotebookChangeTime(Notebook const& notebook);
void NoteNotebookChange(Notebook const& notebook);
void ForgetNotebookChange(Notebook const& notebook);
