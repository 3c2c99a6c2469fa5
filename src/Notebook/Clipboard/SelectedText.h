// What is selected can be put into other programs without a command, by a click with the middle button; and
// so comes here what was selected there.
#pragma once

#include <string>

class Notebook;
struct CellClick;

// Called when the user has selected something.
void OfferSelectedText(Notebook& notebook);
// Formulas of this program keep their value where the click is.
void PasteSelectedText(Notebook& notebook, CellClick const& click, std::string const& text);
