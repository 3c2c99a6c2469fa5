#pragma once

class Notebook;

// Where the option NotebookAutoSave wants it, as soon as the program has time, however many cells came. A
// notebook without a file is told of once, and who knows that another program has changed the file is asked
// when he saves it himself.
void SaveWithNewOutput(Notebook& notebook);
