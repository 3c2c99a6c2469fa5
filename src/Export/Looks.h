// How a copied notebook looks to others, whatever its window is like. A display comes after.
#pragma once

class Notebook;

void LookAsOnPaper(Notebook& copy);
// As in its window, but never light on dark. True when it was.
bool LookAsInDocuments(Notebook& copy);
