#include "Files/Opening/Palettes.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/FindFile.h"
#include "Files/Opening/NotebookFolders.h"
#include "Files/Opening/RelatedFiles.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <map>

namespace {

constexpr StyleOption Path = StyleOption::PalettePath, Open = StyleOption::AutoOpenPalettes;

// Null while it is not open.
Notebook* openPalette(std::string const& name)
{
    const std::string path = FindFileInPaths(name, Path);
    return path.empty() ? nullptr : FindNotebookOfFile(path);
}

std::vector<MenuListItem> menuItems(DesktopWindow* window)
{
    return MenuOfNotebooks(Path, CommandOrOption::OpenFromPalettesMenu, window);
}

// Where the user has left each: {"name" -> {{left, right}, {bottom, top}}, …}, as their own option says it.
std::string fileOfPlaces()
{
    return GetStartupDirectories().settings + "/FrontEnd/PalettePlaces";
}

std::map<std::string, ExprRef> readPlaces()
{
    if (!IsInReach(fileOfPlaces()))
        return {};
    std::ifstream file(fileOfPlaces());
    const ExprRef list = ParseStringToExpr(std::string(std::istreambuf_iterator<char>(file), {}));
    std::map<std::string, ExprRef> places;
    for (int i = 1; list && list->isList() && i <= list->length(); ++i)
        if (list->part(i)->isRule() && list->part(i)->part(1)->isString())
            places[std::string(ExprToUnicode(list->part(i)->part(1)).toUTF8())] = list->part(i)->part(2);
    return places;
}

bool open(std::string const& path)
{
    DesktopWindow* const window = OpenNotebookFile(path);
    if (!window || !window->notebook())
        return false;
    auto const places = CleanStartFlag ? std::map<std::string, ExprRef>() : readPlaces();
    if (const auto kept = places.find(NameInPaths(path, Path)); kept != places.end()) {
        Notebook& palette = *window->notebook();
        palette.recordWindowOptions(
            SetCellStyleValue(palette.ownStyle(), StyleOption::WindowMargins, kept->second.get()));
    }
    return true;
}

// Asked of each whenever the menu opens, so it asks no file.
ItemMark markOfPalette(CommandCall const& call)
{
    char const* const name = call.record.argument ? call.record.argument->text() : nullptr;
    const std::string path = name ? FindFileInPaths(name, Path) : std::string();
    return !path.empty() && FindNotebookWithPath(path) ? ItemMark::On : ItemMark::None;
}

// By keys there is no other way to close one.
bool openFromMenu(CommandCall& call)
{
    char const* const name = call.record.argument ? call.record.argument->text() : nullptr;
    if (Notebook* const shown = name && call.record.isFromUser ? openPalette(name) : nullptr)
        return CloseNotebook(*shown);
    const std::string path = name ? FindFileInPaths(name, Path) : std::string();
    if (path.empty() || !open(path))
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

void KeepPalettePlace(Notebook const& palette)
{
    constexpr StyleOption option = StyleOption::WindowMargins;
    ExprObject const* const place = CellStyleSetsOption(palette.ownStyle(), option)
                                        ? CellStyleOptionValue(palette.ownStyle(), option)->written()
                                        : nullptr;
    if (!place || palette.filePath.empty() || !IsInReach(GetStartupDirectories().userBase))
        return;
    const std::string name = NameInPaths(palette.filePath, Path);
    if (name == palette.filePath)
        return;
    std::map<std::string, ExprRef> places = readPlaces();
    places[name] = place;
    std::vector<ExprRef> rules;
    for (auto const& [paletteName, kept] : places)
        rules.push_back(MakeRuleExpr(MakeStringExprFromUnicode(FromUTF8(paletteName)), kept));
    ReplaceFile(fileOfPlaces().c_str(), ExprToString(MakeListExpr(std::span(rules)).get()) + '\n');
}

void OpenAutoOpenFiles()
{
    for (std::string const& name : DirectoriesOfOption(StyleOption::AutoOpenNotebooks))
        OpenFileByName(nullptr, name);
    for (std::string const& name : DirectoriesOfOption(Open))
        if (const std::string path = FindFileInPaths(name, Path); !path.empty())
            open(path);
    OpenMarkedFiles(ReadFileList(GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::NotebooksMenu)),
                    nullptr);
}

void InitPalettes()
{
    static constexpr CommandHandler Commands[] = {
        {.commands = CommandOrOption::OpenFromPalettesMenu, .run = openFromMenu, .mark = markOfPalette}};
    static constexpr MenuListHandler Lists[] = {{CommandOrOption::OpenFromPalettesMenu, menuItems}};
    AddCommandHandlers(Commands);
    AddMenuListHandlers(Lists);
}
