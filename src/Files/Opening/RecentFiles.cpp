#include "Files/Opening/RecentFiles.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Platform/Commands.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <filesystem>

namespace {

std::string textOf(ExprObject const* text)
{
    return ToUTF8(ExprToNoteString(text).view());
}

ExprRef stringOf(std::string const& text)
{
    return MakeStringExprFromUnicode(FromUTF8(text));
}

// title -> {path, whether it is shown, marked, and counted}
struct Entry
{
    ExprRef rule;

    std::string title() const { return textOf(rule->part(1)); }
    std::string path() const { return textOf(rule->part(2, 1)); }
    bool isShown() const { return rule->text(2, 2) == std::string_view("True"); }
    bool isCounted() const { return rule->text(2, 4) == std::string_view("True"); }
};

std::vector<Entry> readEntries()
{
    constexpr int FieldCount = 4;
    std::vector<Entry> entries;
    ExprObject const* const list = GetCellStyleExpr(GetGlobalCellStyle(), CellStyleCommand::NotebooksMenu);
    for (int i = 1; list && i <= list->length(); ++i) {
        ExprObject const* const rule = list->part(i);
        bool isEntry = rule->isRule() && rule->text(1) && rule->part(2)->isListOf(FieldCount);
        for (int field = 1; isEntry && field <= FieldCount; ++field)
            isEntry = rule->text(2, field);
        if (isEntry)
            entries.push_back({ExprRef(rule)});
    }
    return entries;
}

void writeEntries(std::vector<Entry> const& entries)
{
    std::vector<ExprRef> rules;
    for (Entry const& entry : entries)
        rules.push_back(entry.rule);
    const ExprRef list = MakeListExpr(std::span(rules));
    ApplyGlobalOptionChanges(
        SetCellStyleExpr(GetGlobalCellStyle(), CellStyleCommand::NotebooksMenu, list.get()));
}

// The oldest go first.
void makeRoom(std::vector<Entry>& entries)
{
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), CellStyleCommand::NotebooksMenuHistoryLength);
    auto surplus = std::ranges::count_if(entries, &Entry::isCounted) - std::max(limit, 1) + 1;
    std::erase_if(entries, [&](Entry const& entry) { return entry.isCounted() && surplus-- > 0; });
}

std::vector<MenuListItem> menuItems(MacWindow*)
{
    std::vector<MenuListItem> items;
    const std::vector<Entry> entries = readEntries();
    for (int place = int(entries.size()); place > 0; --place)
        if (Entry const& entry = entries[std::size_t(place - 1)]; entry.isShown())
            items.push_back({.title = NString(FromUTF8(entry.title())),
                             .record = {.command = NMenuCommand::OpenFromNotebooksMenu,
                                        .argument = MakeIntegerExpr(place)}});
    return items;
}

std::vector<MenuListItem> emptyMenuItems(MacWindow*)
{
    if (!readEntries().empty())
        return {};
    return {{.title = NString(GetTextResourceString(TextResource::notebooksMenuEmpty)), .isEnabled = false}};
}

bool openFromMenu(CommandCall& call)
{
    const std::vector<std::string> files = RecentFiles();
    const int place = call.record.argument ? call.record.argument->integerValue() : 0;
    return place > 0 && place <= int(files.size()) && OpenFileByName(nullptr, files[std::size_t(place - 1)]);
}

}

void AddToRecentFiles(std::string const& path)
{
    std::vector<Entry> entries = readEntries();
    const auto known = std::ranges::find(entries, path, &Entry::path);
    if (known != entries.end() && (!known->isCounted() || known + 1 == entries.end()))
        return;
    if (known != entries.end())
        entries.erase(known);
    makeRoom(entries);
    std::string title = std::filesystem::path(path).filename().string();
    if (std::ranges::find(entries, title, &Entry::title) != entries.end())
        title = path;
    const ExprRef yes = MakeSymbolExpr("True"), no = MakeSymbolExpr("False");
    entries.push_back({MakeRuleExpr(stringOf(title), MakeListExpr(stringOf(path), yes, no, yes))});
    writeEntries(entries);
}

std::vector<std::string> RecentFiles()
{
    std::vector<std::string> files;
    for (Entry const& entry : readEntries())
        files.push_back(entry.path());
    return files;
}

void InitRecentFiles()
{
    static constexpr CommandHandler Commands[] = {
        {NMenuCommand::OpenFromNotebooksMenu, NMenuCommand::OpenFromNotebooksMenu, openFromMenu}};
    static constexpr MenuListHandler Lists[] = {
        {NMenuCommand::OpenFromNotebooksMenu, menuItems},
        {NMenuCommand::OpenFromNotebooksMenuEmpty, emptyMenuItems},
    };
    AddCommandHandlers(Commands);
    AddMenuListHandlers(Lists);
}
