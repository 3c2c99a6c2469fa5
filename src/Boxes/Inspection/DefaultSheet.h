// The shipped default style sheet for formulas that stand in no notebook.
#pragma once

struct CellStyle;

// Reads the sheet and gives its styles their names for everybody who asks by name. Called once, after the
// text resources are loaded and the boxes registered; notebooks, which have sheets of their own, do not need
// it.
void UseDefaultSheet();

// The style that the content of such a cell is laid out with, in one of the sheet's forms.
CellStyle* DefaultSheetStyle(char const* cell = "Output", char const* form = "StandardForm");
