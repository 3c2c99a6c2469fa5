#include "Files/Opening/FileLists.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>

namespace {

constexpr int FieldCount = 4;

std::string textOf(ExprObject const* text)
{
    return ToUTF8(ExprToUnicode(text).view());
}

ExprRef stringOf(std::string const& text)
{
    return MakeStringExprFromUnicode(FromUTF8(text));
}

bool isEntry(ExprObject const* rule)
{
    if (!rule->isRule() || !rule->text(1) || !rule->part(2)->isListOf(FieldCount))
        return false;
    for (int field = 1; field <= FieldCount; ++field)
        if (!rule->text(2, field))
            return false;
    return true;
}

}

std::vector<ListedFile> ReadFileList(ExprObject const* list)
{
    std::vector<ListedFile> files;
    for (int i = 1; list && list->isList() && i <= list->length(); ++i) {
        ExprObject const* const rule = list->part(i);
        if (!isEntry(rule))
            continue;
        const auto isTrue = [&](int field) { return rule->text(2, field) == std::string_view("True"); };
        files.push_back({textOf(rule->part(1)), textOf(rule->part(2, 1)), isTrue(2), isTrue(3), isTrue(4)});
    }
    return files;
}

ExprRef MakeFileList(std::vector<ListedFile> const& files)
{
    const auto truth = [](bool is) { return MakeSymbolExpr(is ? "True" : "False"); };
    std::vector<ExprRef> rules;
    for (ListedFile const& file : files)
        rules.push_back(
            MakeRuleExpr(stringOf(file.title), MakeListExpr(stringOf(file.path), truth(file.isShown),
                                                            truth(file.isMarked), truth(file.isCounted))));
    return MakeListExpr(std::span(rules));
}

std::vector<MenuListItem> MenuItemsOfFiles(std::vector<ListedFile> const& files, CommandOrOption command)
{
    std::vector<MenuListItem> items;
    for (int place = int(files.size()); place > 0; --place)
        if (ListedFile const& file = files[std::size_t(place - 1)]; file.isShown)
            items.push_back({.title = String(FromUTF8(file.title)),
                             .record = {.command = command, .argument = MakeIntegerExpr(place)},
                             .isMarked = file.isMarked,
                             .isDocument = true});
    return items;
}

ListedFile const* ChosenFile(std::vector<ListedFile> const& files, CommandRecord const& record)
{
    const int place = record.argument ? record.argument->integerValue() : 0;
    return place > 0 && place <= int(files.size()) ? &files[std::size_t(place - 1)] : nullptr;
}
