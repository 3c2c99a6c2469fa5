#include "Files/Opening/Palettes.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/FileHints.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/FindFile.h"
#include "Files/Opening/RelatedFiles.h"
#include "Foundation/ShellState.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/MacWindow.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <set>

namespace {

constexpr CellStyleCommand Path = CellStyleCommand::PalettePath, Open = CellStyleCommand::AutoOpenPalettes;
constexpr int DeepestFolder = 8;

std::string titleOf(std::string const& path)
{
    return std::filesystem::path(path).stem().string();
}

std::string join(std::string const& folder, std::string const& name)
{
    return folder.empty() ? name : folder + "/" + name;
}

struct Palette
{
    std::string name; // seen from the folder of the path
    int position;
};

// Those with a position come first, in its order.
bool comesBefore(Palette const& first, Palette const& second)
{
    const auto rank = [](Palette const& palette) { return unsigned(palette.position); };
    return rank(first) != rank(second) ? rank(first) < rank(second) : first.name < second.name;
}

// Null while it is not open.
Notebook* openPalette(std::string const& name)
{
    const std::string path = FindFileInPaths(name, Path);
    return path.empty() ? nullptr : FindNotebookOfFile(path);
}

std::vector<MenuListItem> itemsOfFolder(std::vector<std::string> const& roots, std::string const& folder,
                                        int depth)
{
    std::vector<Palette> palettes;
    std::set<std::string> folders, known;
    for (std::string const& root : roots) {
        const std::string place = join(root, folder);
        for (std::string const& name : ListDirectory(place, {.extension = ".nb", .fullPaths = false})
                                           .value_or(std::vector<std::string>()))
            if (known.insert(name).second)
                palettes.push_back(
                    {join(folder, name), ReadNotebookFileHints(join(place, name)).menuPosition});
        for (std::string const& name :
             ListDirectory(place, {.files = false, .directories = true, .fullPaths = false})
                 .value_or(std::vector<std::string>()))
            folders.insert(name);
    }
    std::ranges::sort(palettes, comesBefore);
    std::vector<MenuListItem> items;
    for (Palette const& palette : palettes)
        items.push_back({.title = NString(FromUTF8(titleOf(palette.name))),
                         .record = {.command = NMenuCommand::OpenFromPalettesMenu,
                                    .argument = MakeStringExprFromUnicode(FromUTF8(palette.name))},
                         .isMarked = openPalette(palette.name) != nullptr});
    for (std::string const& name : folders)
        if (std::vector<MenuListItem> inside = depth < DeepestFolder
                                                   ? itemsOfFolder(roots, join(folder, name), depth + 1)
                                                   : std::vector<MenuListItem>();
            !inside.empty())
            items.push_back({.title = NString(FromUTF8(name)), .submenu = std::move(inside)});
    return items;
}

std::vector<MenuListItem> menuItems(MacWindow*)
{
    return itemsOfFolder(ExpandFileNameTokens(DirectoriesOfOption(Path)), {}, 0);
}

// The shortest name that leads to this very file.
std::string nameOnPath(std::string const& path)
{
    std::string name;
    for (std::filesystem::path rest = path; rest.has_relative_path(); rest = rest.parent_path()) {
        name = name.empty() ? rest.filename().string() : rest.filename().string() + "/" + name;
        const std::string found = FindFileInPaths(name, Path);
        if (!found.empty() && IsSameFile(found, path))
            return name;
    }
    return path;
}

// Where the user has left each: {"name" -> {{left, right}, {bottom, top}}, …}, as their own option says it.
std::string fileOfPlaces()
{
    return GetStartupDirectories().settings + "/FrontEnd/PalettePlaces";
}

std::map<std::string, ExprRef> readPlaces()
{
    std::ifstream file(fileOfPlaces());
    const ExprRef list = ParseStringToExpr(std::string(std::istreambuf_iterator<char>(file), {}));
    std::map<std::string, ExprRef> places;
    for (int i = 1; list && list->isList() && i <= list->length(); ++i)
        if (list->part(i)->isRule() && list->part(i)->part(1)->isString())
            places[std::string(ExprToNoteString(list->part(i)->part(1)).toUTF8())] = list->part(i)->part(2);
    return places;
}

bool open(std::string const& path)
{
    MacWindow* const window = OpenNotebookFile(path);
    if (!window || !window->notebook())
        return false;
    auto const places = CleanStartFlag ? std::map<std::string, ExprRef>() : readPlaces();
    if (const auto kept = places.find(nameOnPath(path)); kept != places.end()) {
        Notebook& palette = *window->notebook();
        palette.recordWindowOptions(
            SetCellStyleValue(palette.ownStyle(), CellStyleCommand::WindowMargins, kept->second.get()));
    }
    return true;
}

// By keys there is no other way to close one.
bool openFromMenu(CommandCall& call)
{
    char const* const name = call.record.argument ? call.record.argument->text() : nullptr;
    if (Notebook* const shown = name && call.record.isFromUser ? openPalette(name) : nullptr)
        return CloseNotebook(*shown, false);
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
        names.push_back(nameOnPath(path));
    std::vector<ExprRef> list;
    for (std::string const& name : names)
        list.push_back(FileNameToExpression(name));
    ApplyGlobalOptionChanges(
        SetCellStyleValue(GetGlobalCellStyle(), Open, MakeListExpr(std::span(list)).get()));
}

void KeepPalettePlace(Notebook const& palette)
{
    constexpr CellStyleCommand option = CellStyleCommand::WindowMargins;
    ExprObject const* const place = CellStyleSetsOption(palette.ownStyle(), option)
                                        ? OptionValueRead(palette.ownStyle(), option)->written()
                                        : nullptr;
    const std::string name = palette.filePath.empty() ? std::string() : nameOnPath(palette.filePath);
    if (!place || name == palette.filePath)
        return;
    std::map<std::string, ExprRef> places = readPlaces();
    places[name] = place;
    std::vector<ExprRef> rules;
    for (auto const& [paletteName, kept] : places)
        rules.push_back(MakeRuleExpr(MakeStringExprFromUnicode(FromUTF8(paletteName)), kept));
    std::ofstream(fileOfPlaces()) << ExprToString(MakeListExpr(std::span(rules)).get()) << '\n';
}

void OpenAutoOpenFiles()
{
    for (std::string const& name : DirectoriesOfOption(CellStyleCommand::AutoOpenNotebooks))
        OpenFileByName(nullptr, name);
    for (std::string const& name : DirectoriesOfOption(Open))
        if (const std::string path = FindFileInPaths(name, Path); !path.empty())
            open(path);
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
