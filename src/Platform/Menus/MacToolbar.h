// A row of buttons, menus and other controls above a window's content.
#pragma once

#include "Platform/Menus/MacIcon.h"
#include "Platform/Menus/MacMenu.h"

#include <string>
#include <vector>

class MacView;
class QToolBar;

// What one place of a toolbar holds: a button with a command, one with a menu, or a view of its own.
struct MacToolbarItem
{
    NString label;
    NString tooltip{};
    FERef<MacIcon> icon{};
    MenuCommandRecord record{};
    FERef<MacMenu> menu{};
    std::function<FERef<MacView>(MacWindow* window)> makeView{};
    bool isEnabled = true;
    bool isMarked = false;
};

class MacToolbar : public MacUIObject
{
public:
    // With `isConfigurable` the user chooses the items, and the choice is kept under the identifier.
    MacToolbar(std::string identifier, bool isConfigurable);
    ~MacToolbar() override;

    // These stand for themselves in the lists below.
    static constexpr char Separator[] = "separator", Space[] = "space";

    void registerItem(std::string const& identifier, MacToolbarItem item);
    MacView* viewOfItem(std::string const& identifier) const;

    std::vector<std::string> items() const;
    // The user's choice and order; empty brings back what is there at first.
    void setItems(std::vector<std::string> identifiers);

    // Whether the user may choose this item at all.
    bool isAllowed(std::string const& identifier) const;
    void setItemShown(std::string const& identifier, bool shown);

    // For the window that shows it.
    void attach(MacWindow* window);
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
    int itemAt(NPoint const& place) const;
    void offerChoice(NPoint const& place);
    std::string choiceFile() const;
    void readChoice();
    void saveChoice() const;

    const std::string identifier_;
    const bool isConfigurable_;
    std::vector<std::pair<std::string, MacToolbarItem>> registered_;
    std::vector<std::string> chosen_; // empty until the user has chosen
    std::unique_ptr<Toolkit> toolkit_;
};
