#include "Menus/MenuBar.h"

#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Menus/MenuSpecification.h"
#include "Notebook/NotebookCommands.h"
#include "Platform/MacWindow.h"
#include "Resources/ResourceExpressions.h"

namespace {

std::vector<FERef<MacMenu>>& menuBar()
{
    return Everlasting<std::vector<FERef<MacMenu>>>();
}

bool canRun(MenuCommandRecord const& record, MacWindow* window)
{
    return HasCommandHandler(record.command) && GetCommandRules().canRun({record, WindowRef(window)});
}

void appendItems(MenuSpecification const& menu, MacWindow* window, std::vector<MenuListItem>& items)
{
    using Kind = MenuSpecification::Kind;
    for (MenuSpecification const& entry : menu.items) {
        if (entry.kind == Kind::List) {
            for (MenuListItem& item : GetMenuListItems(entry.record.command, window))
                items.push_back(std::move(item));
            continue;
        }
        MenuListItem item;
        item.title = entry.title;
        item.key = entry.key;
        item.record = entry.record;
        item.record.isFromUser = true;
        if (entry.kind == Kind::Item) {
            item.isEnabled = canRun(entry.record, window);
            item.isMarked = window && window->notebook() &&
                            MarkOfCommand(*window->notebook(), entry.record) == ItemMark::On;
        } else if (entry.kind == Kind::Menu)
            appendItems(entry, window, item.submenu);
        items.push_back(std::move(item));
    }
}

void refresh(MacMenu& menu, MenuSpecification const& specification)
{
    menu.removeAll();
    menu.appendItems(CurrentMenuItems(specification, GetCommandRules().documentWindow()));
}

}

std::vector<MenuListItem> CurrentMenuItems(MenuSpecification const& menu, MacWindow* window)
{
    std::vector<MenuListItem> items;
    appendItems(menu, window, items);
    return items;
}

void SetUpMenus()
{
    std::optional<MenuSpecification> read =
        ReadMenuSpecification(GetResourceExpression(TextResource::MenuSetup).get());
    if (!read)
        return; // the former ones stay
    std::vector<FERef<MacMenu>>& bar = menuBar();
    bar.clear();
    for (MenuSpecification& specification : read->items) {
        FERef<MacMenu> menu = FERef<MacMenu>::make(specification.title.view());
        refresh(*menu, specification);
        menu->setOpeningAction(
            [specification = std::move(specification)](MacMenu& opened) { refresh(opened, specification); });
        bar.push_back(std::move(menu));
    }
}

std::span<const FERef<MacMenu>> MenuBarMenus()
{
    return menuBar();
}
