// How a notebook comes onto paper, for the user to set: the paper itself, and what is printed around the
// text.
#pragma once

class Notebook;

void OpenPageSetup(Notebook& notebook);
void OpenPrintingOptions(Notebook& notebook);
