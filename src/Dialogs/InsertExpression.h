// How dialogs put into a notebook what they have made.
#pragma once

#include <span>
#include <string_view>

class ExprObject;
class ExprRef;
class Notebook;

// What is selected in a cell; null without it. Boxes stand for themselves.
ExprRef SelectedContent(Notebook& notebook);

// What a cell can hold, or whole cells, in the place of what is selected in a cell; behind selected cells. It
// is one step of Undo. The first placeholder in it takes what is typed next.
bool InsertExpression(Notebook& notebook, ExprObject const* expression);
// What would stand there if that were typed into a formula.
bool InsertTypedFormula(Notebook& notebook, std::u16string_view text);
// A link, counter or value, which texts and formulas can hold.
bool InsertInTextOrFormula(Notebook& notebook, ExprRef const& box);
// Several in a row, with strings between them.
bool InsertInTextOrFormula(Notebook& notebook, std::span<ExprRef const> boxes);
