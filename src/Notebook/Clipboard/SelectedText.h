// What is selected can be put into other programs without a command, by a click with the middle button; and
// so comes here what was selected there.
#pragma once

class Notebook;
struct NoteMouseDown;

// Called when the user has selected something.
void OfferSelectedText(Notebook& notebook);
void PasteSelectedText(Notebook& notebook, NoteMouseDown const& click);
