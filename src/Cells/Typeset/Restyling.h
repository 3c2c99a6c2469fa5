// Styles and options for what is selected in boxes. Options that belong to the selected type of box, as the
// frame of a grid does, go into the box itself; all others into style boxes around it.
#pragma once

#include <functional>

class Selection;
struct CellStyle;

// Either may be null. An inline cell that is selected gets them as a whole.
void RestyleSelection(Selection& selection, CellStyle* options, char const* styleName);
// Of the selected elements of a graphic each gets what is meant for its kind.
void RestyleElementsByKind(Selection& selection, CellStyle* options);
// What is selected loses the options that the style sets, wherever it has them from.
void RemoveStylesFromSelection(Selection& selection, CellStyle const* options);

// The styles that menus show: of the parts of what is selected, and of what is typed at a caret. Each has the
// options of its type of box.
void ForEachSelectedStyle(Selection const& selection, std::function<void(CellStyle*)> const& visit);
