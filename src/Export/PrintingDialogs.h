// How a notebook comes onto paper, for the user to set: the paper itself, and what is printed around the
// text.
#pragma once

class Notebook;

// Return when the dialog is closed; false when it could not open.
bool OpenPageSetup(Notebook& notebook);
bool OpenPrintingOptions(Notebook& notebook);
