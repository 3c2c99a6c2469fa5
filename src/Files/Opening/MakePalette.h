// A palette made of a notebook, and a notebook made of a palette. Each is new, and the other stays as it is.
#pragma once

class DesktopWindow;
class Notebook;

// It looks as the notebook does, whatever becomes of the style sheet. Null when the notebook has closed
// meanwhile.
DesktopWindow* GeneratePaletteFromNotebook(Notebook& notebook);
DesktopWindow* GenerateNotebookFromPalette(Notebook& palette);

void InitPaletteMaking();
