// Dialogs that set an option of what is selected in a notebook.
#pragma once

class Notebook;

bool OpenFontSizeDialog(Notebook& notebook);
// The context in which kernels evaluate the cells.
bool OpenCellContextDialog(Notebook& notebook);
