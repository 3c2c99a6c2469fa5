// How a copied notebook looks to others, whatever its window is like. A display comes after.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;
class Notebook;

void LookAsOnPaper(Notebook& copy);
// As in its window, but never light on dark. True when it was.
bool LookAsInDocuments(Notebook& copy);
// With the notebook's own colour; cells only fill what they take of it.
void FillPage(Graphics& graphics, Notebook& copy, Rect const& page);
