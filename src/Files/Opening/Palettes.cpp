#include "Files/Opening/Palettes.h"

#include "Expressions/MakeExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FindFile.h"
#include "Files/Opening/NotebookFolders.h"
#include "Files/Opening/RelatedFiles.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/Commands.h"
#include "Platform/MacWindow.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"

#include <algorithm>

namespace {

constexpr CellStyleCommand Path = CellStyleCommand::PalettePath, Open = CellStyleCommand::AutoOpenPalettes;
std::vector<MenuListItem> menuItems(MacWindow*)
{
    return MenuOfNotebooks(Path, NMenuCommand::OpenFromPalettesMenu);
}

bool openFromMenu(CommandCall& call)
{
    char const* const name = call.record.argument ? call.record.argument->text() : nullptr;
    const std::string path = name ? FindFileInPaths(name, Path) : std::string();
    if (path.empty() || !OpenNotebookFile(path))
        return false;
    KeepPaletteOpen(path, true);
    return true;
}

}

void KeepPaletteOpen(std::string const& path, bool isOpen)
{
    std::vector<std::string> names = DirectoriesOfOption(Open);
    const auto isSame = [&](std::string const& name) {
        const std::string found = FindFileInPaths(name, Path);
        return !found.empty() && IsSameFile(found, path);
    };
    const bool wasOpen = std::ranges::any_of(names, isSame);
    if (wasOpen == isOpen)
        return;
    std::erase_if(names, isSame);
    if (isOpen)
        names.push_back(NameInPaths(path, Path));
    std::vector<ExprRef> list;
    for (std::string const& name : names)
        list.push_back(FileNameToExpression(name));
    ApplyGlobalOptionChanges(
        SetCellStyleValue(GetGlobalCellStyle(), Open, MakeListExpr(std::span(list)).get()));
}

void OpenAutoOpenFiles()
{
    for (std::string const& name : DirectoriesOfOption(CellStyleCommand::AutoOpenNotebooks))
        OpenFileByName(nullptr, name);
    for (std::string const& name : DirectoriesOfOption(Open))
        if (const std::string path = FindFileInPaths(name, Path); !path.empty())
            OpenNotebookFile(path);
    OpenMarkedFiles(ReadFileList(GetCellStyleExpr(GetGlobalCellStyle(), CellStyleCommand::NotebooksMenu)),
                    nullptr);
}

void InitPalettes()
{
    static constexpr CommandHandler Commands[] = {{NMenuCommand::OpenFromPalettesMenu, openFromMenu}};
    static constexpr MenuListHandler Lists[] = {{NMenuCommand::OpenFromPalettesMenu, menuItems}};
    AddCommandHandlers(Commands);
    AddMenuListHandlers(Lists);
}
