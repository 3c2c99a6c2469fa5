// What stands above and below the text of a page: headers, footers, the lines between them and the text, and
// the marks at the corners by which a page is cut.
#pragma once

#include "Foundation/Geometry.h"

class NGraphics;
class Notebook;

// The notebook's display says which page it is; it is counted from 1. The text has that area of the paper.
void DrawPageHeaders(NGraphics& graphics, Notebook& notebook, int page, NRect const& text);

void DrawRegistrationMarks(NGraphics& graphics, NRect const& paper);
