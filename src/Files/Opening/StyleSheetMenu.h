// The style sheet that a notebook has: the one in the menu, a file that somebody has sent, and the sheet
// itself.
#pragma once

#include <string>

class DesktopWindow;
class Notebook;

// Puts it among the user's sheets, with those beside it on which it stands, and asks before it replaces any.
// The name by which notebooks find it; empty when the user gives up.
std::string KeepStyleSheet(std::string const& path, DesktopWindow* window);

// Whoever has sent the notebook may mean the sheet that lies beside it, while the user has another one of
// that name. He is told once.
void TellOfStyleSheetBeside(Notebook const& notebook);

void InitStyleSheetMenu();
