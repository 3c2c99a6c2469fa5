// The dialog to find and replace, which stays open while the user works.
#pragma once

class Notebook;

// Looks for what is selected, when that is a line at most, and else goes on with what was looked for last.
bool OpenFindDialog(Notebook& notebook);
