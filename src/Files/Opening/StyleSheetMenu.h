// The style sheet that a notebook has: the one in the menu, a file that somebody has sent, and the sheet
// itself.
#pragma once

void InitStyleSheetMenu();
