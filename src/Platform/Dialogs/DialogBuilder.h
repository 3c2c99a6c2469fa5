// Makes the controls of a dialog and lays them out. For the platform's own sources only.
#pragma once

#include "Platform/Controls/DesktopControl.h"
#include "Platform/Dialogs/DialogTable.h"

#include <map>

class DesktopWindow;

using DialogControls = std::map<int, CountedRef<DesktopControl>>;

// Besides the items of the table: a line above the buttons for what the program has to say about an answer.
// Dialogs that ask nothing have none.
constexpr int MessageLine = 1002;

DialogControls BuildDialog(DesktopWindow& window, DialogRow const& dialog);
// The view fills the place, and goes by its label.
void PutViewInPlace(DesktopControl& place, DesktopView& view);
// Gives every title that is shown a letter of its own, which Alt reaches.
void AssignAltLetters(DesktopWindow& window);
// The label in front of or above a control; null without one.
QWidget* LabelOfControl(DesktopControl const& control);
