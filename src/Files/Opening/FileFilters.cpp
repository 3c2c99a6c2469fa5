#include "Files/Opening/FileFilters.h"

#include "Boxes/EvaluationServices.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookReference.h"
#include "Platform/DesktopWindow.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <optional>

namespace {

constexpr std::array<std::string_view, 7> DialogNames = {
    "Open", "Import", "ImportPictures", "Save", "SaveSelection", "InstallSource", "InstallConfirmation"};

using Filters = std::array<std::vector<FileFilter>, DialogNames.size()>;

std::vector<FileFilter>& filtersOf(FileDialog dialog)
{
    static Everlasting<Filters> only;
    return (*only)[std::size_t(dialog)];
}

std::vector<std::string> patternsOf(ExprObject const* patterns)
{
    std::vector<std::string> read;
    if (patterns->isSymbol() && patterns->text() == std::string_view("PictureFilters")) {
        for (FileFilter const& filter : FileFiltersOf(FileDialog::ImportPictures))
            read.insert(read.end(), filter.patterns.begin(), filter.patterns.end());
    } else if (patterns->isString()) {
        read.emplace_back(patterns->text());
    }
    for (int i = 1; patterns->isList() && i <= patterns->length(); ++i)
        if (char const* const pattern = patterns->text(i))
            read.emplace_back(pattern);
    return read;
}

void readOption(ExprObject const& option, FileFilter& filter)
{
    const std::string_view name = option.isRule() && option.text(1) ? option.text(1) : "";
    ExprObject const* const value = name.empty() ? nullptr : option.part(2);
    if (name == "MenuEvaluator" && value->text())
        filter.action.evaluator = value->text();
    else if (name == "OptionsNotebook" && value != BuiltinSymbol(Symbol::None))
        filter.optionsNotebook = value;
}

std::optional<FileFilter> readFilter(ExprObject const* item)
{
    constexpr int fieldCount = 4;
    if ((!item->hasHead("Item") && !item->hasHead("Global`Item")) || item->length() < fieldCount ||
        !item->part(1)->isString() || !item->part(3)->isString())
        return std::nullopt;
    FileFilter filter{item->text(1), item->text(3), patternsOf(item->part(4)), {item->part(2)}, nullptr};
    for (int i = fieldCount + 1; i <= item->length(); ++i)
        readOption(*item->part(i), filter);
    return filter.patterns.empty() ? std::nullopt : std::optional(std::move(filter));
}

// Actions that only say in which dialog's filters the right one stands.
std::optional<FileDialog> dialogNamedBy(ExprObject const* action)
{
    constexpr std::string_view names[] = {"FindOpenFilter", "FindImportFilter", "FindImportPicturesFilter"};
    auto const name =
        action->isSymbol() ? std::ranges::find(names, std::string_view(action->text())) : std::end(names);
    return name == std::end(names) ? std::nullopt : std::optional(FileDialog(name - std::begin(names)));
}

bool isSameInAnyCase(std::string_view first, std::string_view second)
{
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
    return std::ranges::equal(first, second, {}, lower, lower);
}

// Without a place to go to, an action that wants a notebook gets a new one.
ExprRef targetOf(ExprObject const* action, DesktopWindow* window)
{
    if (window && window->notebook())
        return NotebookReference(window->notebook());
    constexpr int notebookSlot = 3;
    const bool isSlotItself = action->isCallOf("Slot", 1) && action->part(1)->integerValue() == notebookSlot;
    return isSlotItself || !action->containsSymbolNamed("Slot") ? MakeFunctionExpr("NotebookCreate")
                                                                : ExprRef(Symbol::Null);
}

}

void RunFileAction(FileAction const& action, std::string const& path, DesktopWindow* window)
{
    const ExprRef call = MakeFunctionExpr(action.call, MakeStringExprFromUnicode(FromUTF8(path)),
                                          targetOf(action.call.get(), window));
    const EvaluationContext context(window ? window->notebook() : nullptr);
    GetEvaluationServices().runAction(context, call.get(), CodeAuthor::Program, {action.evaluator.c_str()});
}

bool AddFileFilters(std::string_view dialog, ExprObject const* items)
{
    auto const name = std::ranges::find(DialogNames, dialog);
    if (name == DialogNames.end())
        return false;
    std::vector<FileFilter>& filters = filtersOf(FileDialog(name - DialogNames.begin()));
    const bool isList = items->isList();
    for (int i = 1; i <= (isList ? items->length() : 1); ++i)
        if (std::optional<FileFilter> filter = readFilter(isList ? items->part(i) : items))
            filters.push_back(std::move(*filter));
    return true;
}

std::vector<FileFilter> const& FileFiltersOf(FileDialog dialog)
{
    return filtersOf(dialog);
}

FileAction FindFileAction(FileDialog dialog, std::string_view path)
{
    const std::string ending = std::filesystem::path(path).extension().string();
    const std::string pattern = "*" + (ending.empty() ? ".txt" : ending);
    for (const FileDialog searched : {dialog, FileDialog::ImportPictures}) {
        std::vector<FileFilter> const& filters = FileFiltersOf(searched);
        const auto names = [&](FileFilter const& filter) {
            return !dialogNamedBy(filter.action.call.get()) &&
                   std::ranges::any_of(filter.patterns, [&](std::string const& each) {
                       return isSameInAnyCase(each, pattern);
                   });
        };
        auto const found = std::find_if(filters.rbegin(), filters.rend(), names);
        if (found != filters.rend())
            return found->action;
    }
    return {};
}

FileAction ActionOfFilter(FileFilter const& filter, std::string_view path)
{
    const std::optional<FileDialog> dialog = dialogNamedBy(filter.action.call.get());
    return dialog ? FindFileAction(*dialog, path) : filter.action;
}
