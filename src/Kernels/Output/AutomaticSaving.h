#pragma once

class Notebook;

// Where the option NotebookAutoSave wants it, as soon as the program has time, however many cells came. A
// notebook without a file is told of once.
void SaveWithNewOutput(Notebook& notebook);
