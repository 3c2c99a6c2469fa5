#include "Notebook/NotebookWindows.h"

#include "Files/TrustedPlaces.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/WindowParts.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopWindow.h"

#include <algorithm>

namespace {

bool isKindWanted(DesktopWindow& window, unsigned kinds)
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

Notebook* WindowNotebook(DesktopWindow* window)
{
    return window ? window->notebook() : nullptr;
}

DesktopWindow* FindWindowByNotebookNumber(int number)
{
    Notebook const* const notebook = NotebookFromNumber(number);
    return notebook ? notebook->window() : nullptr;
}

bool IsPaletteWindow(DesktopWindow& window)
{
    Notebook* const notebook = window.notebook();
    return notebook && !notebook->isOn(StyleOption::WindowClickSelect);
}

bool IsDialogWindow(Notebook& notebook)
{
    return notebook.windowFrame() == WindowFrame::ModelessDialog && MayReachOut(notebook) &&
           !HasWindowElement(notebook.style(), WindowElement::MenuBar);
}

void SetNotebookVisible(Notebook& notebook, bool isVisible, bool selects)
{
    constexpr StyleOption option = StyleOption::Visible;
    CellStyle* const style = notebook.ownStyle();
    notebook.setOwnStyle(GetCellStyleBool(GetGlobalCellStyle(), option) == isVisible
                             ? MarkCellStyleOption(style, option, false)
                             : SetCellStyleBool(style, option, isVisible));
    DesktopWindow* const window = notebook.window();
    if (!window)
        return;
    if (isVisible && !selects)
        return window->showInactive();
    window->setVisible(isVisible);
    if (isVisible)
        window->select();
}

DesktopWindow* GetFrontDocumentWindow()
{
    // None is active while the user is in another program, and until the system has shown a new one.
    DesktopWindow* const active = GetFocusWindow();
    for (DesktopWindow* window = active ? active : GetFirstWindowInList(); window;
         window = GetWindowAfter(window))
        if (isKindWanted(*window, NotebookWindows))
            return window;
    return nullptr;
}

std::vector<DesktopWindow*> MatchingWindows(unsigned kinds)
{
    std::vector<DesktopWindow*> windows;
    for (DesktopWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
        if (isKindWanted(*window, kinds))
            windows.push_back(window);
    return windows;
}

DesktopWindow* FindMatchingWindowByTitle(unsigned kinds, std::u16string_view title)
{
    const std::vector<DesktopWindow*> windows = MatchingWindows(kinds);
    auto const found = std::ranges::find_if(windows, [&](DesktopWindow* window) {
        Notebook* const notebook = window->notebook();
        return (notebook ? NotebookTitle(*notebook, TitleUse::Name) : window->getTitle()).view() == title;
    });
    return found == windows.end() ? nullptr : *found;
}
