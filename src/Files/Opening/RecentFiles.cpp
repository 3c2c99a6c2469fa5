#include "Files/Opening/RecentFiles.h"

#include "Files/Opening/Documents.h"
#include "Files/Opening/FileLists.h"
#include "Files/Opening/RelatedFiles.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/DesktopWindow.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <filesystem>

namespace {

std::vector<ListedFile> readFiles()
{
    return ReadFileList(GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::NotebooksMenu));
}

void keepFiles(std::vector<ListedFile> const& files)
{
    ApplyGlobalOptionChanges(
        SetCellStyleExpr(GetGlobalCellStyle(), StyleOption::NotebooksMenu, MakeFileList(files).get()));
}

// The oldest go first.
void makeRoom(std::vector<ListedFile>& files)
{
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), StyleOption::NotebooksMenuHistoryLength);
    auto surplus = std::ranges::count_if(files, &ListedFile::isCounted) - std::max(limit, 1) + 1;
    std::erase_if(files, [&](ListedFile const& file) { return file.isCounted && surplus-- > 0; });
}

std::vector<MenuListItem> menuItems(DesktopWindow*)
{
    return MenuItemsOfFiles(readFiles(), CommandOrOption::OpenFromNotebooksMenu);
}

std::vector<MenuListItem> emptyMenuItems(DesktopWindow* window)
{
    Notebook* const notebook = window ? window->notebook() : nullptr;
    if (!readFiles().empty() || (notebook && !RelatedFiles(*notebook).empty()))
        return {};
    return {{.title = String(GetTextResourceString(TextResource::notebooksMenuEmpty)), .isEnabled = false}};
}

// Without "." and "..", unless that names another file, as behind a link to a folder.
std::string shortestName(std::string const& path)
{
    std::error_code error;
    const std::string name = std::filesystem::path(path).lexically_normal().string();
    return name != path && std::filesystem::equivalent(name, path, error) ? name : path;
}

// A file that has gone is offered no longer.
bool openFromMenu(CommandCall& call)
{
    std::vector<ListedFile> files = readFiles();
    ListedFile const* const chosen = ChosenFile(files, call.record);
    if (!chosen)
        return false;
    const std::string path = chosen->path;
    if (OpenFileByName(nullptr, path)) {
        AddToRecentFiles(path);
        return true;
    }
    std::error_code error;
    if (chosen->isCounted && IsInReach(path) && !std::filesystem::exists(path, error) && !error) {
        files.erase(files.begin() + (chosen - files.data()));
        keepFiles(files);
    }
    return false;
}

}

void AddToRecentFiles(std::string const& opened)
{
    const std::string path = shortestName(opened);
    // What comes with the program stands in other menus. A name that is no text could not be found again.
    // The menu is for the user, who does not know what scripts open.
    if (NoDialogMode || path.starts_with(GetStartupDirectories().top + "/SystemFiles/") ||
        ToUTF8(FromUTF8(path)) != path)
        return;
    std::vector<ListedFile> files = readFiles();
    const auto known = std::ranges::find(files, path, &ListedFile::path);
    if (known != files.end() && (!known->isCounted || known + 1 == files.end()))
        return;
    if (known != files.end())
        files.erase(known);
    makeRoom(files);
    std::string title = std::filesystem::path(path).filename().string();
    if (std::ranges::find(files, title, &ListedFile::title) != files.end())
        title = path;
    files.push_back({.title = title, .path = path, .isCounted = true});
    keepFiles(files);
}

void InitRecentFiles()
{
    static constexpr CommandHandler Commands[] = {{CommandOrOption::OpenFromNotebooksMenu, openFromMenu}};
    static constexpr MenuListHandler Lists[] = {
        {CommandOrOption::OpenFromNotebooksMenu, menuItems},
        {CommandOrOption::OpenFromNotebooksMenuEmpty, emptyMenuItems},
    };
    AddCommandHandlers(Commands);
    AddMenuListHandlers(Lists);
}
