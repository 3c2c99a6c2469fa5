// Fonts for the selection: the menu of families, and the desktop's dialog.
#pragma once

void InitFontMenu();
