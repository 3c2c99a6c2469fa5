// What dynamic boxes show goes into the file with them, as readers see it who evaluate nothing.
#pragma once

class Notebook;

// Brings the values up to date, also where nobody looks, and marks the cells that show others than their
// texts in the file. Who waits for it in a window does so for a moment at most.
void KeepShownValues(Notebook& notebook);

// As if somebody had scrolled through all of it: a control that is shown gives its variable a value, which
// others show.
void ShowAllValues(Notebook& notebook);
