// How many cells a notebook has, and how much room they take. It follows what the user does there.
#pragma once

class Notebook;

bool OpenNotebookStatistics(Notebook& notebook);
