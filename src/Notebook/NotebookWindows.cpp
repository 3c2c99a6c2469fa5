#include "Notebook/NotebookWindows.h"

#include "Files/TrustedPlaces.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/WindowParts.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MacWindow.h"

#include <algorithm>

namespace {

bool isKindWanted(MacWindow& window, unsigned kinds)
{
    if (!window.isVisible() && !(kinds & HiddenWindowsToo))
        return false;
    if (!window.notebook())
        return kinds & OtherWindows;
    return kinds & (IsPaletteWindow(window) ? PaletteWindows : NotebookWindows);
}

}

int* NotebookListTrigger()
{
    static int trigger = 0;
    return &trigger;
}

int* FrontNotebookTrigger()
{
    static int trigger = 0;
    return &trigger;
}

Notebook* WindowNotebook(MacWindow* window)
{
    return window ? window->notebook() : nullptr;
}

MacWindow* FindWindowByNotebookNumber(int number)
{
    Notebook const* const notebook = NotebookFromNumber(number);
    return notebook ? notebook->window() : nullptr;
}

bool IsPaletteWindow(MacWindow& window)
{
    Notebook* const notebook = window.notebook();
    return notebook && !notebook->isOn(CellStyleCommand::WindowClickSelect);
}

bool IsDialogWindow(Notebook& notebook)
{
    constexpr int modeless = 3;
    return notebook.windowFrame() == modeless && MayReachOut(notebook) &&
           !HasWindowElement(notebook.style(), WindowElement::MenuBar);
}

void NoteSetVisible(Notebook& notebook, bool isVisible, bool selects)
{
    constexpr CellStyleCommand option = CellStyleCommand::Visible;
    sCellStyle* const style = notebook.ownStyle();
    notebook.setOwnStyle(GetCellStyleBool(GetGlobalCellStyle(), option) == isVisible
                             ? SetCellStyleFlag(style, option, false)
                             : SetCellStyleBool(style, option, isVisible));
    MacWindow* const window = notebook.window();
    if (!window)
        return;
    if (isVisible && !selects)
        return window->showInactive();
    window->setVisible(isVisible);
    if (isVisible)
        window->select();
}

MacWindow* GetFrontDocumentWindow()
{
    // None is active while the user is in another program, and until the system has shown a new one.
    MacWindow* const active = GetFocusMacWindow();
    for (MacWindow* window = active ? active : GetFirstWindowInList(); window;
         window = GetWindowAfter(window))
        if (isKindWanted(*window, NotebookWindows))
            return window;
    return nullptr;
}

std::vector<MacWindow*> MatchingWindows(unsigned kinds)
{
    std::vector<MacWindow*> windows;
    for (MacWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
        if (isKindWanted(*window, kinds))
            windows.push_back(window);
    return windows;
}

MacWindow* FindMatchingWindowByTitle(unsigned kinds, std::u16string_view title)
{
    const std::vector<MacWindow*> windows = MatchingWindows(kinds);
    auto const found = std::ranges::find_if(windows, [&](MacWindow* window) {
        Notebook* const notebook = window->notebook();
        return (notebook ? NoteWindowTitle(*notebook, TitleUse::Name) : window->getTitle()).view() == title;
    });
    return found == windows.end() ? nullptr : *found;
}
