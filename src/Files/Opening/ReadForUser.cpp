#include "Files/Opening/ReadForUser.h"

#include "Files/ReadNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Platform/Dialogs/DesktopAlert.h"

#include <filesystem>

static bool agreesToOpenAsText(std::string const& path)
{
    ReportFileSyntaxError(TextResource::syntaxErrorInFile, path.c_str(), path.c_str(), {}, 0, 0, 0);
    return AskYesOrNo(TextResource::openDamagedNotebookText, TextResource::openDamagedNotebookSubText,
                      std::filesystem::path(path).filename().string());
}

bool ReadForUser(LiveRef<Notebook> notebook, std::string const& path)
{
    const ReadResult result = ReadNotebookFile(notebook, path);
    if (!result.isNoNotebook)
        return TellOfReading(result);
    return agreesToOpenAsText(path) && notebook &&
           TellOfReading(ReadNotebookFile(notebook, path, DamagedNotebook::OpensAsText));
}
