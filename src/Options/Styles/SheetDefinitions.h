// The definitions of a style sheet as its notebook writes them: Cell[StyleData["name", "environment"],
// option -> value, …].
#pragma once

#include "Options/Styles/StyleSheet.h"

// Where a document may take the sheets from that it names.
enum class SheetPlaces
{
    Anywhere,
    StyleSheetPath // for one that the user does not trust
};
// The file that StyleDefinitions names, in a notebook or a sheet; empty for definitions of the notebook's
// own.
std::string NamedStyleSheet(ExprObject const* definitions);
// In place of one that it may not take, the default sheet serves.
StyleSheet* OpenStyleSheetOfDocument(std::string_view name, SheetPlaces places);
// In the order of the cells, those in groups too. A cell that defines no style is passed over.
std::vector<StyleDefinition> ReadStyleDefinitions(ExprObject const* notebook,
                                                  SheetPlaces places = SheetPlaces::Anywhere);

// The sheet that serves where no file does.
StyleSheet& BuiltInStyleSheet();
