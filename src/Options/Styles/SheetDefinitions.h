// The definitions of a style sheet as its notebook writes them: Cell[StyleData["name", "environment"],
// option -> value, …].
#pragma once

#include "Options/Styles/StyleSheet.h"

// Where a document takes the sheets from that it names.
struct SheetPlaces
{
    std::string folder;     // its own
    bool isAnywhere = true; // else only from there and from StyleSheetPath, where the user does not trust it
    bool isForCopy = false; // whoever has the original knows which sheets it lacks
};
// The file that StyleDefinitions names, in a notebook or a sheet; empty for definitions of the notebook's
// own.
std::string NamedStyleSheet(ExprObject const* definitions);
StyleSheet* OpenStyleSheetOfDocument(std::string_view name, SheetPlaces const& places);
// In the order of the cells, those in groups too. A cell that defines no style is passed over.
std::vector<StyleDefinition> ReadStyleDefinitions(ExprObject const* notebook, SheetPlaces const& places = {});

// The sheet that serves where no file does.
StyleSheet& BuiltInStyleSheet();
