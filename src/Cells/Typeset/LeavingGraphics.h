// Escape leads out of a graphic and changes nothing.
#pragma once

class Notebook;

// A drawing tool is put away first. Then it goes from the element to the graphic, and from there behind it.
// False where neither is selected.
bool LeaveGraphic(Notebook& notebook);
// From the caret in a text of a graphic to the text as an element.
bool LeaveTextInGraphic(Notebook& notebook);
