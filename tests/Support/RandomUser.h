// A user who tries everything: each step is chosen at random from what the program offers at that moment, and
// written as a line of a session, so that what went wrong can be played again.
#pragma once

#include "Support/Session.h"

#include <random>

namespace test {

class RandomUser
{
public:
    // Buttons and menu items with these titles he never chooses.
    RandomUser(unsigned seed, int steps, std::vector<std::string> refused = {})
        : random(seed), left(steps), refused(std::move(refused))
    {}

    // Empty at the end.
    std::string operator()()
    {
        if (left-- <= 0)
            return {};
        if (QApplication::activePopupWidget())
            return "Escape";
        if (QWidget* const dialog = openDialog())
            return useDialog(*dialog);
        if (!GetFrontDocumentWindow())
            return "!New";
        const unsigned kind = below(10);
        return kind < 5 ? chooseMenuItem() : kind < 7 ? pressKeys() : kind < 9 ? clickCell() : type();
    }

private:
    unsigned below(std::size_t limit) { return unsigned(random() % limit); }
    bool refuses(std::string const& title) const
    {
        return std::ranges::find(refused, title) != refused.end();
    }

    std::string useDialog(QWidget& dialog)
    {
        if (dialog.findChild<QLineEdit*>("fileNameEdit"))
            return "Escape"; // he would leave files everywhere
        std::vector<std::string> names;
        for (auto* const button : dialog.findChildren<QAbstractButton*>())
            if (const std::string title = plainTitle(button->text()).toStdString();
                button->isVisible() && button->isEnabled() && !title.empty() && !refuses(title))
                names.push_back("[" + title + "]");
        const unsigned kind = below(10);
        return names.empty() || kind < 3 ? "Escape" : kind < 5 ? type() : names[below(names.size())];
    }

    static QList<QAction*> enabledItems(QMenu& menu)
    {
        Q_EMIT menu.aboutToShow();
        QList<QAction*> items = menu.actions();
        items.removeIf([](QAction* item) { return item->isSeparator() || !item->isEnabled(); });
        return items;
    }

    // From the whole menu bar, so that long menus come up more often.
    std::string chooseMenuItem()
    {
        QList<QAction*> items;
        for (CountedRef<DesktopMenu> const& menu : MenuBarMenus())
            items += enabledItems(*menu->toolkitMenu());
        std::string path;
        for (;;) {
            if (items.isEmpty())
                return "Escape";
            QAction const* const item = items[below(std::size_t(items.size()))];
            if (path.empty())
                path = plainTitle(qobject_cast<QMenu*>(item->parent())->title()).toStdString();
            const std::string title = plainTitle(item->text()).toStdString();
            if (refuses(title))
                return "Escape";
            path += " | " + title;
            if (!item->menu())
                break;
            items = enabledItems(*item->menu());
        }
        const bool endsAll = path.ends_with("Quit") || path.ends_with("Close") || path.ends_with("Close All");
        return endsAll ? "Escape" : "{" + path + "}";
    }

    std::string pressKeys()
    {
        constexpr char const* keys[] = {
            "Left",       "Right",        "Up",        "Down",        "Shift-Left", "Shift-Right",
            "Shift-Down", "Return",       "Tab",       "Backspace",   "Delete",     "Home",
            "End",        "Command-Left", "Shift-Up",  "Escape",      "PageUp",     "PageDown",
            "Command-/",  "Command-^",    "Command-.", "Shift-Return"};
        return std::string(keys[below(std::size(keys))]) + "*" + std::to_string(1 + below(4));
    }

    std::string clickCell()
    {
        const std::string cell = "@" + std::to_string(1 + below(6));
        const auto place = [this] { return std::to_string(below(600)) + "," + std::to_string(below(60)); };
        const unsigned kind = below(3);
        return kind == 0 ? cell : kind == 1 ? cell + ":" + place() : cell + ":" + place() + "-" + place();
    }

    std::string type()
    {
        constexpr char const* texts[] = {"a+b",   "x^2/3", "f[x", "Range[5]", "text and more",
                                         "{1,2}", "1/0",   "(",   "%"};
        return "\"" + std::string(texts[below(std::size(texts))]) + "\"";
    }

    std::mt19937 random;
    int left;
    std::vector<std::string> refused;
};

}
