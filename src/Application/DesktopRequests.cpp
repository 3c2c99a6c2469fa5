#include "Application/DesktopRequests.h"

#include "Application/Quitting.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/Recovery.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/Application.h"

namespace {

void showStatus(DesktopWindow* window, String const& text)
{
    if (Notebook const* const shown = WindowNotebook(window))
        ShowStatusText(*shown, text);
}

std::vector<std::string> openFiles()
{
    std::vector<std::string> paths;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows))
        if (std::string const& path = WindowNotebook(window)->filePath; !path.empty())
            paths.push_back(path);
    return paths;
}

}

void ConnectDesktop()
{
    Application::shared().setHandlers({.openDocuments = [](auto const& paths) { OpenDocuments(paths); },
                                       .statusText = showStatus,
                                       .quit = RequestQuit,
                                       .saveForLogOut = SaveForLogOut,
                                       .keepDocuments = WriteRecoveryFiles,
                                       .openFiles = openFiles});
}

bool OpenDocuments(std::vector<std::string> const& paths)
{
    bool isAnyOpen = false;
    for (std::string const& path : paths)
        isAnyOpen = OpenFile(path) || isAnyOpen;
    return isAnyOpen;
}
