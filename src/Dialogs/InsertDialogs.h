// The dialogs of the Insert menu. Each makes an expression of what the user chooses, and puts it in the place
// of what is selected in the notebook.
#pragma once

class Notebook;

// A table, a matrix or the buttons of a palette.
bool OpenTableDialog(Notebook& notebook);
// To a cell of the notebook, another file or an address.
bool OpenHyperlinkDialog(Notebook& notebook);
// A counter, as it is there or at another cell.
bool OpenCounterDialog(Notebook& notebook);
// The value of an option, or another one that the program knows.
bool OpenValueDialog(Notebook& notebook);
// Anything, as notebooks write it.
bool OpenExpressionDialog(Notebook& notebook);
