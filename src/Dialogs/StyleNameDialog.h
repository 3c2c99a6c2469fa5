// Asks for the name of a style that no menu shows.
#pragma once

class Notebook;

// Gives it to what is selected. False when the user gives none.
bool AskForStyle(Notebook& notebook);
