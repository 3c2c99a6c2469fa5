// The dialog that goes through a notebook from one misspelled word to the next, and stays open while the user
// works.
#pragma once

class Notebook;

bool OpenSpellChecker(Notebook& notebook);
