#include "Menus/MenuBar.h"

#include "Expressions/ParseExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Menus/FontMenu.h"
#include "Menus/MenuPackets.h"
#include "Menus/MenuSpecification.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/ContextMenus.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/MenuRefresh.h"
#include "Platform/Menus/ProgramMenus.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <map>
#include <memory>
#include <utility>

namespace {

using Kind = MenuSpecification::Kind;

struct MenuBar
{
    MenuSpecification bars[3]; // by their kinds
    std::vector<CountedRef<DesktopMenu>> menus;
    std::vector<std::shared_ptr<MenuSpecification const>>
        specifications; // of each; windows may show older menus
    std::map<CommandOrOption, std::vector<MenuSpecification>> added;
};

MenuBar& menuBar()
{
    static Everlasting<MenuBar> only;
    return *only;
}

// There may be hundreds of fonts, which have no keys: their menu is filled when it opens.
bool listsFonts(MenuSpecification const& menu)
{
    return std::ranges::any_of(menu.items, [](MenuSpecification const& entry) {
        return entry.kind == Kind::List && entry.record.command == CommandOrOption::FontFamily;
    });
}

MenuListItem itemFor(MenuSpecification const& entry, DesktopWindow* window)
{
    MenuListItem item;
    item.title = entry.title;
    for (MenuSpecification const& inside : entry.items)
        item.submenu.push_back(itemFor(inside, window));
    if (!item.submenu.empty())
        return item;
    item.key = entry.key;
    item.letter = entry.letter.isEmpty() ? 0 : entry.letter.view().front();
    item.record = entry.record;
    item.record.isFromUser = true;
    const CommandCall call{entry.record, window};
    item.isEnabled = CanRunCommand(call);
    item.isMarked = MarkOfCommand(call) == ItemMark::On;
    if (String title = TitleOfCommand(call); !title.isEmpty())
        item.title = std::move(title);
    return item;
}

// Its own items, then those that kernels have added.
std::vector<MenuListItem> itemsOfList(CommandOrOption list, DesktopWindow* window)
{
    std::vector<MenuListItem> items = GetMenuListItems(list, window);
    for (MenuListItem& item : items)
        if (item.record.command != CommandOrOption::None)
            item.isEnabled = item.isEnabled && CanRunCommand({item.record, window});
    if (const auto added = menuBar().added.find(list); added != menuBar().added.end())
        for (MenuSpecification const& entry : added->second)
            items.push_back(itemFor(entry, window));
    return items;
}

void fill(DesktopMenu& menu, MenuSpecification const& specification, DesktopWindow* window);

MenuSpecification const* findMenu(MenuSpecification const& around, std::string_view name)
{
    for (MenuSpecification const& entry : around.items) {
        if (entry.kind != Kind::Menu)
            continue;
        if (entry.name == name && !entry.items.empty())
            return &entry;
        if (MenuSpecification const* const found = findMenu(entry, name))
            return found;
    }
    return nullptr;
}

void appendSubmenu(DesktopMenu& menu, MenuSpecification const& written, DesktopWindow* window)
{
    MenuSpecification const* const found =
        written.items.empty() ? findMenu(menuBar().bars[int(MenuBarKind::Main)], written.name) : nullptr;
    MenuSpecification const& entry = found ? *found : written;
    const CountedRef<DesktopMenu> submenu = CountedRef<DesktopMenu>::make(entry.title.view());
    const bool isLate = listsFonts(entry);
    if (isLate)
        submenu->setOpeningAction(
            [entry, shown = WindowRef(window)](DesktopMenu& opened) { fill(opened, entry, shown.get()); });
    else
        fill(*submenu, entry, window);
    menu.setItemEnabled(menu.appendSubmenu(submenu), isLate || submenu->count() > 0);
}

// Lists may be empty, and no line stands at an end or next to another one.
void fill(DesktopMenu& menu, MenuSpecification const& specification, DesktopWindow* window)
{
    menu.removeAll();
    bool isLineDue = false;
    const auto drawLine = [&] {
        if (std::exchange(isLineDue, false))
            menu.appendItem({});
    };
    for (MenuSpecification const& entry : specification.items) {
        if (entry.kind == Kind::Delimiter) {
            isLineDue = menu.count() > 0;
        } else if (entry.kind == Kind::Menu) {
            drawLine();
            appendSubmenu(menu, entry, window);
        } else {
            const std::vector<MenuListItem> items = entry.kind == Kind::List
                                                        ? itemsOfList(entry.record.command, window)
                                                        : std::vector{itemFor(entry, window)};
            if (!items.empty())
                drawLine();
            menu.appendItems(items);
        }
    }
}

// Lists tell what is in the user's folders.
void refresh(DesktopMenu& menu, MenuSpecification const& specification)
{
    if (menu.count() > 0 && !IsInReach(GetStartupDirectories().userBase))
        return;
    fill(menu, specification, GetCommandRules().documentWindow());
    menu.setEnabled(menu.count() > 0);
}

// The user's own menus; null for those of the resources, and when the file can't be read.
ExprRef configuredMenus()
{
    const std::vector<std::string> names = DirectoriesOfOption(StyleOption::MenuConfigurationFile);
    if (names.empty() || SplitPath(names.front()).name == "MenuSetup.tr")
        return nullptr;
    const std::string path =
        IsAbsoluteFileName(names.front()) ? names.front() : FindTextResourceFile(names.front());
    std::ifstream file(path, std::ios::binary);
    return file ? ParseStringToExpr(std::string(std::istreambuf_iterator<char>(file), {})) : nullptr;
}

bool readBar(MenuBarKind kind, ExprObject const* specification)
{
    std::optional<MenuSpecification> read = ReadMenuSpecification(specification);
    const bool isUsable = read && (kind != MenuBarKind::Main || !read->items.empty());
    if (isUsable)
        menuBar().bars[int(kind)] = std::move(*read);
    return isUsable;
}

void readBarOfResources(MenuBarKind kind)
{
    constexpr TextResource resources[] = {TextResource::MenuSetup, TextResource::ContextMenuSetup,
                                          TextResource::SystemMenuSetup};
    const ExprRef configured = kind == MenuBarKind::Main ? configuredMenus() : nullptr;
    if (!configured || !readBar(kind, configured.get()))
        readBar(kind, GetResourceExpression(resources[int(kind)]).get());
}

void makeMenus()
{
    MenuBar& bar = menuBar();
    bar.menus.clear();
    bar.specifications.clear();
    for (const MenuBarKind kind : {MenuBarKind::System, MenuBarKind::Main})
        for (MenuSpecification const& read : bar.bars[int(kind)].items) {
            const auto specification = std::make_shared<MenuSpecification const>(read);
            CountedRef<DesktopMenu> menu = CountedRef<DesktopMenu>::make(specification->title.view());
            menu->setOpeningAction([specification](DesktopMenu& opened) { refresh(opened, *specification); });
            bar.menus.push_back(std::move(menu));
            bar.specifications.push_back(specification);
        }
    InvalidateMenus(MenuRefresh::Windows);
}

void showMenus()
{
    makeMenus();
    SetProgramMenus(MenuBarMenus());
    SetNotebookMenus(MenuBarMenus());
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | HiddenWindowsToo))
        if (window->windowClass() == WindowClass::Document)
            window->setMenus(MenuBarMenus());
}

void popUpContextMenu(DesktopWindow* window, std::string_view place, Point point)
{
    std::vector<MenuSpecification> const& menus = menuBar().bars[int(MenuBarKind::Context)].items;
    const auto found = std::ranges::find(menus, place, &MenuSpecification::name);
    if (found == menus.end())
        return;
    const CountedRef<DesktopMenu> menu = CountedRef<DesktopMenu>::make();
    fill(*menu, *found, window);
    if (const int chosen = menu->popUpAtPoint(point, nullptr)) {
        const CommandRecord record = menu->itemRecord(chosen);
        RunUserCommand(record);
    }
}

}

void SetUpMenus()
{
    for (const MenuBarKind kind : {MenuBarKind::Main, MenuBarKind::Context, MenuBarKind::System})
        readBarOfResources(kind);
    showMenus();
}

bool ReplaceMenus(MenuBarKind kind, ExprObject const* specification)
{
    if (!specification)
        readBarOfResources(kind);
    else if (!readBar(kind, specification))
        return false;
    showMenus();
    return true;
}

std::span<const CountedRef<DesktopMenu>> MenuBarMenus()
{
    return menuBar().menus;
}

void AddMenuItems(CommandOrOption list, std::span<const MenuSpecification> items)
{
    const auto isSame = [](MenuSpecification const& one, MenuSpecification const& other) {
        return one.kind == other.kind && one.title == other.title &&
               one.record.evaluator == other.record.evaluator;
    };
    std::vector<MenuSpecification>& added = menuBar().added[list];
    if (const auto former = std::ranges::search(added, items, isSame); !former.empty())
        std::ranges::copy(items, former.begin());
    else
        added.insert(added.end(), items.begin(), items.end());
    InvalidateMenus(MenuRefresh::Windows);
}

void RenameKernelsInMenus(std::function<String(String const&)> const& nameNow)
{
    for (auto& [list, items] : menuBar().added)
        ChangeKernelNames(items, nameNow);
    InvalidateMenus(MenuRefresh::Windows);
}

void RefreshMenus()
{
    const MenuRefresh due = TakeMenuRefresh();
    if (due != MenuRefresh::None)
        UpdateVisibleDialogs(true);
    if (!(due & MenuRefresh::Windows))
        return;
    MenuBar const& bar = menuBar();
    for (std::size_t i = 0; i < bar.menus.size(); ++i)
        if (!bar.menus[i]->isOpen())
            refresh(*bar.menus[i], *bar.specifications[i]);
}

void InitMenus()
{
    SetContextMenus(popUpContextMenu);
    InitFontMenu();
    InitMenuPackets();
}
