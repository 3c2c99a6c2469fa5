// The definitions of a style sheet as its notebook writes them: Cell[StyleData["name", "environment"],
// option -> value, …].
#pragma once

#include "Options/Styles/StyleSheet.h"

// In the order of the cells, those in groups too. A cell that defines no style is passed over.
std::vector<StyleDefinition> ReadStyleDefinitions(ExprObject const* notebook);

// The sheet that serves where no file does.
StyleSheet& BuiltInStyleSheet();
