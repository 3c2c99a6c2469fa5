// Styles for what is selected in typeset content. They become style boxes around it, or change those that are
// there.
#pragma once

class Box;
class Selection;
class StyleBox;
struct CellStyle;

// Gives the selection options, a named style or both; null is none. At a caret they are for what is typed
// there next.
void ApplyStyleToSelection(Selection& selection, CellStyle* options, char const* styleName);

// Options that set nothing but the slant. In formulas that is about the letters that have one by themselves.
bool IsSlantAlone(CellStyle const* options);
// Whether such letters show it.
bool HasItalicLetters(Box const& formula);

// The box itself counts; null when there is none.
StyleBox* FindEnclosingStyleBox(Box* box);
CellStyle* StyleWithItalicSlant(CellStyle* style);
