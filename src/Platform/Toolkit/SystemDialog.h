// Runs the toolkit's own dialogs as the program's modal ones. For the platform's own sources only.
#pragma once

class MacWindow;
class QDialog;

// Blocks the window until the dialog is closed; all without one, and while another dialog is open. Answers
// whether it was accepted.
bool RunSystemDialog(QDialog& dialog, MacWindow* parent, bool blocksAll = false);
// The toolkit and the print system keep there what their dialogs remember. While its disk is silent the user
// is told.
bool MayUseHome();
// Whether one is open that blocks all windows.
bool IsSystemDialogOpen();
