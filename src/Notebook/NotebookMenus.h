// Menus whose items are styles, tags and windows.
#pragma once

void InitNotebookMenus();
