// The way from a cell to the controls in it.
#pragma once

#include "Cells/ContentSelection.h"

#include <vector>

class ControlBox;
class Notebook;
class Selection;
enum class KeyAction;
struct Cell;

struct PointedControl
{
    Cell* cell = nullptr; // the innermost, which holds it
    ControlBox* control = nullptr;

    explicit operator bool() const { return control; }
};
// What a click there operates. The point is in the coordinates of the outermost cell.
PointedControl FindControlAt(Cell& cell, Point point);
// The pointer is there, with no button down; without a cell it is on none.
void PointAtControl(Cell* cell, Point point);
// What a click there operates is selected, too, for the keys. Buttons are not: they may act on the selection.
void SelectControlAt(Cell& cell, Point point);
// Whether the control is more than a frame for what can be edited.
bool TakesKeys(ControlBox const& control);
// The control that is all that is selected; null for none.
ControlBox* SelectedControl(Selection const& selection);
// The control that is selected in the notebook, or the field with the caret; null for none.
ControlBox* ControlWithKeys(Notebook& notebook);
// False where more would be selected than the control.
bool SelectControl(Cell& cell, ControlBox& control);
// After a motion that has taken in nothing but a control.
void SelectPassedControl(Notebook& notebook);
// After one that has led into the label of a control, but for code: nobody types there. Beyond one that takes
// no keys the caret goes on.
void SelectLabelledControlAroundCaret(Notebook& notebook, bool isForward);
// From front to back.
std::vector<ControlBox*> ControlsForKeys(Cell& cell);
// From a field, a selected control or, outside of code, the caret, in circles around the cell; from the only
// one out of the cell. False when there is none to go to.
bool SelectNextControl(Notebook& notebook, bool isForward);
// Whether the field with the caret holds a formula with places to fill in behind it.
bool HasPlaceAheadInField(Notebook& notebook);
// The nearest one below the selected one or above it. False when there is none.
bool SelectControlInNextRow(Notebook& notebook, bool isBelow);
// To the place behind the field or the selected control. What was typed in the field and not taken is gone.
// False when there is none to leave, and in palettes.
bool LeaveControl(Notebook& notebook);
// One that takes keys. What is typed does not replace it.
bool IsControlSelected(Notebook& notebook);
// A key for the control that alone is selected. False when there is none, or when it has no use for the key.
bool OperateSelectedControl(Notebook& notebook, KeyAction key);
// Text that is typed while one is selected, which chooses in menus and is no text anywhere else. False when
// none is.
bool TypeAtSelectedControl(Notebook& notebook, std::u16string_view text);
// To the nearest value that it can have.
void SetSelectedSlider(Notebook& notebook, double value);
// False where no slider is selected.
bool SetSelectedSliderToEnd(Notebook& notebook, bool isLast);
// The button went down there, on a control, on the label of one that is checked, or on a counter or value
// that leads to another place. Null when that selects, as everywhere else.
std::unique_ptr<ContentPress> PressControl(Cell& cell, Point point, int clickCount);
