#include "Files/Opening/NotebookFolders.h"

#include "Expressions/MakeExpr.h"
#include "Files/FileHints.h"
#include "Files/Opening/FindFile.h"
#include "Foundation/Text/UTF8.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"

#include <algorithm>
#include <filesystem>
#include <set>

namespace {

constexpr int DeepestFolder = 8;

std::string titleOf(std::string const& path)
{
    return std::filesystem::path(path).stem().string();
}

std::string join(std::string const& folder, std::string const& name)
{
    return folder.empty() ? name : folder + "/" + name;
}

struct FoundNotebook
{
    std::string name; // seen from the folder of the path
    int position;
};

// Those with a position come first, in its order.
bool comesBefore(FoundNotebook const& first, FoundNotebook const& second)
{
    const auto rank = [](FoundNotebook const& notebook) { return unsigned(notebook.position); };
    return rank(first) != rank(second) ? rank(first) < rank(second) : first.name < second.name;
}

std::vector<MenuListItem> itemsOfFolder(std::vector<std::string> const& roots, std::string const& folder,
                                        CommandOrOption command, DesktopWindow* window, int depth)
{
    std::vector<FoundNotebook> notebooks;
    std::set<std::string> folders, known;
    for (std::string const& root : roots) {
        const std::string place = join(root, folder);
        for (std::string const& name : ListDirectory(place, {.extension = ".nb", .fullPaths = false})
                                           .value_or(std::vector<std::string>()))
            if (known.insert(name).second)
                notebooks.push_back(
                    {join(folder, name), ReadNotebookFileHints(join(place, name)).menuPosition});
        for (std::string const& name :
             ListDirectory(place, {.files = false, .directories = true, .fullPaths = false})
                 .value_or(std::vector<std::string>()))
            folders.insert(name);
    }
    std::ranges::sort(notebooks, comesBefore);
    std::vector<MenuListItem> items;
    for (FoundNotebook const& notebook : notebooks) {
        const CommandRecord record = {.command = command,
                                      .argument = MakeStringExprFromUnicode(FromUTF8(notebook.name))};
        items.push_back({.title = String(FromUTF8(titleOf(notebook.name))),
                         .record = record,
                         .isMarked = MarkOfCommand({record, window}) == ItemMark::On});
    }
    for (std::string const& name : folders)
        if (std::vector<MenuListItem> inside =
                depth < DeepestFolder ? itemsOfFolder(roots, join(folder, name), command, window, depth + 1)
                                      : std::vector<MenuListItem>();
            !inside.empty())
            items.push_back({.title = String(FromUTF8(name)), .submenu = std::move(inside)});
    return items;
}

}

std::vector<MenuListItem> MenuOfNotebooks(StyleOption paths, CommandOrOption command, DesktopWindow* window)
{
    return itemsOfFolder(ExpandFileNameTokens(DirectoriesOfOption(paths)), {}, command, window, 0);
}

std::string NameInPaths(std::string const& path, StyleOption paths)
{
    std::string name;
    for (std::filesystem::path rest = path; rest.has_relative_path(); rest = rest.parent_path()) {
        name = name.empty() ? rest.filename().string() : join(rest.filename().string(), name);
        const std::string found = FindFileInPaths(name, paths);
        if (!found.empty() && IsSameFile(found, path))
            return name;
    }
    return path;
}
