// A row of buttons, menus and other controls above a window's content.
#pragma once

#include "Platform/Menus/DesktopIcon.h"
#include "Platform/Menus/DesktopMenu.h"

#include <string>
#include <vector>

class DesktopView;
class QToolBar;

// What one place of a toolbar holds: a button with a command, one with a menu, or a view of its own.
struct DesktopToolbarItem
{
    String label;
    String tooltip{};
    CountedRef<DesktopIcon> icon{};
    CommandRecord record{};
    CountedRef<DesktopMenu> menu{};
    std::function<CountedRef<DesktopView>(DesktopWindow* window)> makeView{};
    bool isEnabled = true;
    bool isMarked = false;
};

class DesktopToolbar : public EventTarget
{
public:
    // With `isConfigurable` the user chooses the items, and the choice is kept under the identifier.
    DesktopToolbar(std::string identifier, bool isConfigurable);
    ~DesktopToolbar() override;

    // These stand for themselves in the lists below.
    static constexpr char Separator[] = "separator", Space[] = "space";

    void registerItem(std::string const& identifier, DesktopToolbarItem item);
    DesktopView* viewOfItem(std::string const& identifier) const;

    std::vector<std::string> items() const;
    // The user's choice and order; empty brings back what is there at first.
    void setItems(std::vector<std::string> identifiers);

    // Whether the user may choose this item at all.
    bool isAllowed(std::string const& identifier) const;
    void setItemShown(std::string const& identifier, bool shown);

    // For the window that shows it.
    void attach(DesktopWindow* window);
    QToolBar* toolkitToolbar() const;

protected:
    // By identifier; what may be chosen, and what is there at first.
    virtual std::vector<std::string> allowedItems() const; // all that are registered
    virtual std::vector<std::string> defaultItems() const { return allowedItems(); }

private:
    struct Toolkit;

    void rebuild();
    void addItem(std::string const& identifier);
    void refresh(std::string const& identifier);
    int itemAt(Point const& place) const;
    void offerChoice(Point const& place);
    std::string choiceFile() const;
    void readChoice();
    void saveChoice() const;

    const std::string identifier_;
    const bool isConfigurable_;
    std::vector<std::pair<std::string, DesktopToolbarItem>> registered_;
    std::vector<std::string> chosen_; // empty until the user has chosen
    std::unique_ptr<Toolkit> toolkit_;
};
