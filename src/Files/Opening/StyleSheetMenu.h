// The style sheet that a notebook has: the one in the menu, a file that somebody has sent, and the sheet
// itself.
#pragma once

#include <string>

// With the sheets beside it on which it stands, where the user has none of their names.
bool CopyStyleSheet(std::string const& path, std::string const& folder, std::string const& name);

void InitStyleSheetMenu();
