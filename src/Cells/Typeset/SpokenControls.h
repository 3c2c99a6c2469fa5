// Formulas as a screen reader tells them: what shows, with the controls in it by their labels and values.
#pragma once

#include "Platform/ReadableControls.h"

class Box;
class CellContent;
class ContentSelection;
class Notebook;

// All of it, or a part.
std::u16string SpokenText(CellContent const& content, ContentSelection const* part = nullptr);
// The label of a control, or what it shows.
std::u16string SpokenText(Box const& label);

// All that show a value in the cell with the caret, also those that take no keys. Their areas are in the
// coordinates of the outermost cell.
std::vector<ReadableControl> ControlsAtCaret(Notebook& notebook);
ReadableSurroundings TextAroundControlsAtCaret(Notebook& notebook);
// As a click on it or the keys do.
void OperateControlAtCaret(Notebook& notebook, int number, ReadableAction action);
void SetSliderAtCaret(Notebook& notebook, int number, double value);
void SetFieldAtCaret(Notebook& notebook, int number, std::u16string const& text);
