#include "Application/SettingsChanges.h"

#include "Cells/Layout/CellLayout.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Debugger/DebuggerWindows.h"
#include "Kernels/Dynamic/KeptExpressions.h"
#include "Menus/MenuBar.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/MenuRefresh.h"
#include "Resources/Preferences.h"

namespace {

std::vector<DesktopWindow*> documentWindows()
{
    return MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo);
}

class SettingsChanges final : public GlobalStyleListener
{
    void fontSettingsChanged() override
    {
        RebuildFontTables();
        for (DesktopWindow* const window : documentWindows())
            for (Cell& cell : WindowNotebook(window)->cells)
                FormatCellAnew(cell);
    }
    // While the program starts there are no texts yet, and the menus are made afterwards.
    void menusChanged() override
    {
        if (IsStartupComplete())
            SetUpMenus();
    }
    void defaultStyleSheetChanged() override
    {
        for (DesktopWindow* const window : documentWindows())
            if (Notebook& notebook = *WindowNotebook(window); !notebook.getStyleDefinitions())
                notebook.setStyleDefinitions(nullptr);
    }
    void dynamicExpressionChanged() override { KeepProgramEvaluated(); }
    void debuggerChanged() override
    {
        UpdateDebuggerWindows();
        // Titles tell whether the debugger is on, and code is marked by it.
        notebookOptionsChanged();
    }
    void notebookOptionsChanged() override
    {
        for (DesktopWindow* const window : documentWindows())
            WindowNotebook(window)->globalOptionsChanged();
    }
    void preferencesChanged(bool isLanguageChanged) override
    {
        PreferencesChanged(isLanguageChanged);
        InvalidateMenus(MenuRefresh::Checks);
    }
};

void askToReplacePreferences(std::string const& path, std::function<void(bool replace)> answer)
{
    answer(AskYesOrNo({.option = StyleOption::MultilaunchWarning}, TextResource::prefsFileModifiedMainText,
                      TextResource::noMessage, path) != AlertButton::No);
}

}

void ConnectSettings()
{
    static Everlasting<SettingsChanges> settingsChanges;
    SetGlobalStyleListener(&*settingsChanges);
    SetPreferencesQuestion(askToReplacePreferences);
}
