// What a file knows of cells that came from elsewhere, as after a crash.
#pragma once

class Notebook;

// For a program or a text, so that the rest of the file stays as it was when it is saved.
void ReadFileFacts(Notebook& notebook);
