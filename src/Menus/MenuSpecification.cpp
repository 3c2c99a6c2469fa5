#include "Menus/MenuSpecification.h"

#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Resources/ResourceExpressions.h"

namespace {

constexpr int DeepestMenu = 16;

// As people see it.
String shownTitle(ExprObject const& title)
{
    std::string const* const display = title.text() ? GetResourceMapString(title.text()) : nullptr;
    return display ? String(display->c_str()) : ExprToUnicode(&title);
}

// "Name", "Name"[argument], or an expression to be carried out.
bool readCommand(ExprObject const& expression, CommandRecord& record)
{
    if (expression.hasHead("FrontEndExecute") || expression.hasHead("KernelExecute")) {
        record.command = CommandNumberFromName(expression.head()->text());
        record.argument = expression.part(1);
        return record.command != CommandOrOption::None;
    }
    ExprObject const* const name = expression.isAtom() ? &expression : expression.head();
    record.command = name->text() ? CommandNumberFromName(name->text()) : CommandOrOption::None;
    if (!expression.isAtom())
        record.argument = expression.part(1);
    return record.command != CommandOrOption::None;
}

void readOption(ExprObject const& rule, MenuSpecification& item)
{
    char const* const name = rule.isRule() ? rule.text(1) : nullptr;
    char const* const value = rule.isRule() ? rule.text(2) : nullptr;
    if (!name || !value)
        return;
    if (std::string_view(name) == "Key")
        item.key = String(value);
    else if (std::string_view(name) == "Letter")
        item.letter = String(value);
    else if (std::string_view(name) == "MenuEvaluator")
        item.record.evaluator = String(value);
    else if (std::string_view(name) == "Scope")
        item.record.scope = KeywordFromName<OptionScope>(value).value_or(OptionScope::Selection);
}

bool readItem(ExprObject const& expression, MenuSpecification& item, int depth);

std::vector<MenuSpecification> readItems(ExprObject const& list, int depth)
{
    std::vector<MenuSpecification> items;
    for (int i = 1; i <= list.length(); ++i) {
        MenuSpecification item;
        if (readItem(*list.part(i), item, depth))
            items.push_back(std::move(item));
    }
    return items;
}

bool readMenu(ExprObject const& expression, MenuSpecification& menu, int depth)
{
    ExprObject const* const title = expression.part(1);
    const bool isReference = depth > 0 && expression.length() == 1;
    ExprObject const* const items = isReference ? nullptr : expression.part(2);
    if (!expression.hasHead("Menu") || (!isReference && expression.length() != 2)) {
        ReportErrorOfObject(TextResource::badMenuSpecification);
        return false;
    }
    if (!title->isString()) {
        ReportErrorOfObject(TextResource::menuTitleNotString);
        return false;
    }
    menu.name = title->text();
    menu.title = shownTitle(*title);
    if (isReference)
        return true;
    if (!items->isList() || depth > DeepestMenu) {
        ReportErrorOfObject(TextResource::menuItemsNotList);
        return false;
    }
    menu.items = readItems(*items, depth + 1);
    return true;
}

bool readItem(ExprObject const& expression, MenuSpecification& item, int depth)
{
    using Kind = MenuSpecification::Kind;
    if (expression.hasHead("Menu"))
        return readMenu(expression, item, depth);
    if (expression.isSymbol() && std::string_view(expression.text()) == "Delimiter") {
        item.kind = Kind::Delimiter;
        return true;
    }
    const bool isList = expression.hasHead("MenuList") && expression.length() == 1;
    item.kind = isList ? Kind::List : Kind::Item;
    ExprObject const* const command = expression.part(isList ? 1 : 2);
    if ((!isList && !expression.hasHead("Item")) || !command || !readCommand(*command, item.record)) {
        RecordErrorQuietly(kUntranslatedMessage, "The menu item %s cannot be read.",
                           String(ExprToString(&expression)).toUTF8());
        return false;
    }
    if (!isList)
        item.title = shownTitle(*expression.part(1));
    for (int i = 3; i <= expression.length(); ++i)
        readOption(*expression.part(i), item);
    return true;
}

}

std::vector<MenuSpecification> ReadMenuItems(ExprObject const& list)
{
    return readItems(list, 1);
}

std::optional<MenuSpecification> ReadMenuSpecification(ExprObject const* expression)
{
    MenuSpecification menu;
    if (!expression || !readMenu(*expression, menu, 0))
        return std::nullopt;
    return menu;
}

void ChangeKernelNames(std::span<MenuSpecification> items,
                       std::function<String(String const&)> const& changed)
{
    for (MenuSpecification& item : items) {
        if (String& evaluator = item.record.evaluator; !evaluator.isEmpty())
            evaluator = changed(evaluator);
        ChangeKernelNames(item.items, changed);
    }
}
