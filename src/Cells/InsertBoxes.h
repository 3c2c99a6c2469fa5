// Templates and inline cells at a notebook's selection.
#pragma once

class Notebook;

// Brings the selection into a content that can take a template: between cells a new one is made, a selected
// cell is taken with all that is in it. False where nothing of the kind is selected.
bool SelectContentForTemplate(Notebook& notebook);
// The template was put there: in a text it stands in a cell of its own, where its first placeholder is
// selected now.
void SelectPlaceholderInText(Notebook& notebook);
