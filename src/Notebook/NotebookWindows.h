// Which windows show documents, and how commands, menus and kernels find them.
#pragma once

#include <string_view>
#include <vector>

class DesktopWindow;
class Notebook;

// The notebook that the window shows; null for other windows and for none.
Notebook* WindowNotebook(DesktopWindow* window);
DesktopWindow* FindWindowByNotebookNumber(int number);
// A click leaves the document in front that the user works in.
bool IsPaletteWindow(DesktopWindow& window);
// What shows as a dialog can do without menus, and closes with Escape where that types nothing.
bool IsDialogWindow(Notebook& notebook);

// The words that are fired when notebooks have come or gone, and when another one is in front.
int* NotebookListTrigger();
int* FrontNotebookTrigger();

// Shows or hides it, and has it remembered as the notebook's own option where all others are different.
void SetNotebookVisible(Notebook& notebook, bool isVisible, bool selects = false);

// The document that commands are for: in the window with the focus, or in the first one behind it.
DesktopWindow* GetFrontDocumentWindow();

enum WindowKinds : unsigned
{
    NotebookWindows = 1,
    PaletteWindows = 2,
    OtherWindows = 4,
    HiddenWindowsToo = 8
};
// From front to back.
std::vector<DesktopWindow*> MatchingWindows(unsigned kinds);
DesktopWindow* FindMatchingWindowByTitle(unsigned kinds, std::u16string_view title);
