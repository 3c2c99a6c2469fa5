#include "Menus/MenuBar.h"

#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Menus/MenuSpecification.h"
#include "Notebook/NotebookCommands.h"
#include "Platform/MacWindow.h"
#include "Platform/MenuRefresh.h"
#include "Resources/ResourceExpressions.h"

#include <memory>

namespace {

struct MenuBar
{
    std::vector<FERef<MacMenu>> menus;
    std::vector<std::shared_ptr<MenuSpecification const>>
        specifications; // of each; windows may show older menus
};

MenuBar& menuBar()
{
    return Everlasting<MenuBar>();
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
    std::optional<MenuSpecification> setup =
        ReadMenuSpecification(GetResourceExpression(TextResource::MenuSetup).get());
    if (!setup)
        return; // the former ones stay
    MenuBar& bar = menuBar();
    bar = {};
    for (MenuSpecification& read : setup->items) {
        const auto specification = std::make_shared<MenuSpecification const>(std::move(read));
        FERef<MacMenu> menu = FERef<MacMenu>::make(specification->title.view());
        menu->setOpeningAction([specification](MacMenu& opened) { refresh(opened, *specification); });
        bar.menus.push_back(std::move(menu));
        bar.specifications.push_back(specification);
    }
    InvalidateMenus(MenuRefresh::Windows);
}

void RefreshMenus()
{
    if (!(TakeMenuRefresh() & MenuRefresh::Windows))
        return;
    MenuBar const& bar = menuBar();
    for (std::size_t i = 0; i < bar.menus.size(); ++i)
        if (!bar.menus[i]->isOpen())
            refresh(*bar.menus[i], *bar.specifications[i]);
}

std::span<const FERef<MacMenu>> MenuBarMenus()
{
    return menuBar().menus;
}
