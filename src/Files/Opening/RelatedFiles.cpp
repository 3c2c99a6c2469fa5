#include "Files/Opening/RelatedFiles.h"

#include "Files/Opening/Documents.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopWindow.h"

namespace {

std::vector<MenuListItem> menuItems(DesktopWindow* window)
{
    Notebook const* const notebook = window ? window->notebook() : nullptr;
    return notebook ? MenuItemsOfFiles(RelatedFiles(*notebook), CommandOrOption::OpenFromRelatedFilesMenu)
                    : std::vector<MenuListItem>();
}

bool openFromMenu(CommandCall& call)
{
    if (!call.notebook())
        return false;
    const std::vector<ListedFile> files = RelatedFiles(*call.notebook());
    ListedFile const* const chosen = ChosenFile(files, call.record);
    return chosen && OpenFileByName(*call.notebook(), chosen->path, MissingFile::AskedFor);
}

}

// No style has this option: it is kept with the notebook's as it came.
std::vector<ListedFile> RelatedFiles(Notebook const& notebook)
{
    if (!CellStyleSetsOption(notebook.ownStyle(), StyleOption::UnknownRules))
        return {};
    ExprObject const* const kept = GetCellStyleExpr(notebook.ownStyle(), StyleOption::UnknownRules);
    for (int i = 1; i <= kept->length(); ++i)
        if (ExprObject const* const rule = kept->part(i);
            rule->isRule() && rule->text(1) && rule->text(1) == std::string_view("RelatedFilesMenu"))
            return ReadFileList(rule->part(2));
    return {};
}

void OpenMarkedFiles(std::vector<ListedFile> const& files, LiveRef<Notebook> owner)
{
    for (ListedFile const& file : files)
        if (file.isMarked)
            OpenFileOfOwner(owner, file.path);
}

void InitRelatedFiles()
{
    static constexpr CommandHandler Commands[] = {{CommandOrOption::OpenFromRelatedFilesMenu, openFromMenu}};
    static constexpr MenuListHandler Lists[] = {{CommandOrOption::OpenFromRelatedFilesMenu, menuItems}};
    AddCommandHandlers(Commands);
    AddMenuListHandlers(Lists);
}
