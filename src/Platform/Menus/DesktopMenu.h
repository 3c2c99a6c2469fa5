// A menu: of the menu bar, of a toolbar, or one that pops up under the mouse. Items count from 1.
#pragma once

#include "Platform/Commands.h"
#include "Platform/EventTarget.h"

#include <functional>
#include <memory>

class Graphics;
class QMenu;

class DesktopMenu final : public EventTarget
{
public:
    explicit DesktopMenu(std::u16string_view title = {});
    ~DesktopMenu() override;

    String title() const;
    void setTitle(std::u16string_view title);
    // In a menu bar: a menu without items cannot open.
    void setEnabled(bool enabled);

    // Each answers the number of the item. An empty text makes a separator.
    int appendItem(std::u16string_view text, CommandRecord const& record = {});
    int insertItem(int index, std::u16string_view text, CommandRecord const& record = {});
    int appendSubmenu(CountedRef<DesktopMenu> submenu);
    // With their keys, marks and submenus.
    void appendItems(std::span<const MenuListItem> items);
    void deleteItem(int index);
    void removeAll();
    int count() const;

    CommandRecord const& itemRecord(int index) const;
    void setItemEnabled(int index, bool enabled);

    enum class Mark
    {
        None,
        Checked,
        Mixed // on for a part of the selection
    };
    void setItemMark(int index, Mark mark);
    Mark itemMark(int index) const;
    // As the table of keys has it: "Command-Shift-S".
    void setItemKey(int index, std::string_view key);
    // The function draws the item, as large as the size says.
    using ItemPainter = std::function<void(Graphics& graphics)>;
    void setItemPainter(int index, Point const& size, ItemPainter painter);

    // Called each time before the menu opens: the moment to bring its items up to date.
    void setOpeningAction(std::function<void(DesktopMenu&)> action);
    bool isOpen() const;

    // In a window's coordinates, or the desktop's without one; the marked item lies under the point. Answers
    // the item chosen, 0 for none: its command is the caller's to run. Items of submenus run theirs
    // themselves.
    int popUpAtPoint(Point const& point, DesktopWindow* window, int markedItem = 0);
    // The same for proposals of what is typed in the window: who types on closes the menu, and loses no key.
    int popUpWhileTyping(Point const& point, DesktopWindow& window);

    // For the platform's own code.
    QMenu* toolkitMenu() const;

private:
    struct Item;
    struct Toolkit;

    Item* find(int index) const;

    std::unique_ptr<Toolkit> toolkit_;
};
