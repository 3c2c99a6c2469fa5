#include "Platform/Menus/DesktopToolbar.h"

#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <QMenu>
#include <QPointer>
#include <QToolBar>
#include <QToolButton>

struct DesktopToolbar::Toolkit
{
    struct Shown
    {
        QAction* action = nullptr;
        CountedRef<DesktopView> view;
    };

    QPointer<QToolBar> bar;
    DesktopWindow* window = nullptr;
    std::map<std::string, Shown> shown;
};

DesktopToolbar::DesktopToolbar(std::string identifier, bool isConfigurable)
    : identifier_(std::move(identifier)), isConfigurable_(isConfigurable),
      toolkit_(std::make_unique<Toolkit>())
{
    readChoice();
}

DesktopToolbar::~DesktopToolbar() = default;

void DesktopToolbar::registerItem(std::string const& identifier, DesktopToolbarItem item)
{
    registered_.emplace_back(identifier, std::move(item));
    rebuild();
}

DesktopView* DesktopToolbar::viewOfItem(std::string const& identifier) const
{
    const auto shown = toolkit_->shown.find(identifier);
    return shown == toolkit_->shown.end() ? nullptr : shown->second.view.get();
}

std::vector<std::string> DesktopToolbar::allowedItems() const
{
    std::vector<std::string> all;
    for (auto const& registered : registered_)
        all.push_back(registered.first);
    return all;
}

bool DesktopToolbar::isAllowed(std::string const& identifier) const
{
    const std::vector<std::string> allowed = allowedItems();
    return identifier == Separator || identifier == Space ||
           std::ranges::find(allowed, identifier) != allowed.end();
}

// What a file names is shown only as far as the program still has it.
std::vector<std::string> DesktopToolbar::items() const
{
    std::vector<std::string> items = isConfigurable_ && !chosen_.empty() ? chosen_ : defaultItems();
    std::erase_if(items, [this](std::string const& identifier) { return !isAllowed(identifier); });
    return items;
}

void DesktopToolbar::setItemShown(std::string const& identifier, bool shown)
{
    std::vector<std::string> items = this->items();
    if (!shown) {
        std::erase(items, identifier);
    } else if (std::ranges::find(items, identifier) == items.end()) {
        // Before the first that follows it by default.
        const std::vector<std::string> usual = defaultItems();
        auto next = std::ranges::find(usual, identifier);
        auto place = items.end();
        while (next != usual.end() && place == items.end())
            place = std::ranges::find(items, *next++);
        items.insert(place, identifier);
    }
    setItems(std::move(items));
}

void DesktopToolbar::setItems(std::vector<std::string> identifiers)
{
    chosen_ = std::move(identifiers);
    saveChoice();
    rebuild();
}

void DesktopToolbar::attach(DesktopWindow* window)
{
    toolkit_->window = window;
    // One of its buttons may be closing the window.
    if (toolkit_->bar) {
        toolkit_->bar->hide();
        toolkit_->bar->deleteLater();
        toolkit_->bar.clear();
    }
    toolkit_->shown.clear();
    if (!window)
        return;
    toolkit_->bar = new QToolBar;
    toolkit_->bar->setContextMenuPolicy(Qt::CustomContextMenu);
    if (isConfigurable_)
        QObject::connect(
            toolkit_->bar, &QWidget::customContextMenuRequested, toolkit_->bar,
            [this](QPoint const& place) { offerChoice(ToPoint(toolkit_->bar->mapToGlobal(place))); });
    rebuild();
}

QToolBar* DesktopToolbar::toolkitToolbar() const
{
    return toolkit_->bar;
}

void DesktopToolbar::rebuild()
{
    if (!toolkit_->bar)
        return;
    toolkit_->shown.clear();
    toolkit_->bar->clear();
    for (std::string const& identifier : items())
        addItem(identifier);
}

void DesktopToolbar::addItem(std::string const& identifier)
{
    if (identifier == Separator) {
        toolkit_->bar->addSeparator();
        return;
    }
    if (identifier == Space) {
        auto* const space = new QWidget;
        space->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        toolkit_->bar->addWidget(space);
        return;
    }
    for (auto const& [name, item] : registered_) {
        if (name != identifier)
            continue;
        Toolkit::Shown& shown = toolkit_->shown[identifier];
        if (item.makeView && (shown.view = item.makeView(toolkit_->window))) {
            QWidget* const view = shown.view->widget();
            view->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
            (view->focusProxy() ? view->focusProxy() : view)->setAccessibleName(ToQString(item.label));
            shown.action = toolkit_->bar->addWidget(shown.view->widget());
            break;
        }
        shown.action = toolkit_->bar->addAction(QString());
        if (item.menu) {
            shown.action->setMenu(item.menu->toolkitMenu());
            if (auto* const button = qobject_cast<QToolButton*>(toolkit_->bar->widgetForAction(shown.action)))
                button->setPopupMode(QToolButton::InstantPopup);
        }
        QObject::connect(shown.action, &QAction::triggered, toolkit_->bar, [this, identifier] {
            const CallbackScope scope;
            for (auto const& [each, clicked] : registered_)
                if (each == identifier && clicked.record.command != CommandOrOption::None) {
                    const CommandRecord record = clicked.record;
                    RunUserCommand(record);
                    return;
                }
        });
    }
    refresh(identifier);
}

void DesktopToolbar::refresh(std::string const& identifier)
{
    const auto shown = toolkit_->shown.find(identifier);
    if (shown == toolkit_->shown.end())
        return;
    QAction& action = *shown->second.action;
    for (auto const& [name, item] : registered_) {
        if (name != identifier)
            continue;
        action.setEnabled(item.isEnabled);
        action.setText(ToQString(item.label));
        action.setToolTip(ToQString(item.tooltip.isEmpty() ? item.label : item.tooltip));
        if (item.icon)
            action.setIcon(item.icon->toolkitIcon());
        action.setCheckable(item.isMarked);
        action.setChecked(item.isMarked);
    }
}

// Which of the shown items lies there; none is -1.
int DesktopToolbar::itemAt(Point const& place) const
{
    QToolBar const& bar = *toolkit_->bar;
    return int(bar.actions().indexOf(bar.actionAt(bar.mapFromGlobal(ToQPoint(place)))));
}

void DesktopToolbar::offerChoice(Point const& place)
{
    const CountedRef<DesktopToolbar> held(this);
    std::vector<std::string> shown = items();
    const int clicked = itemAt(place);
    const auto menu = CountedRef<DesktopMenu>::make();
    const int left = menu->appendItem(u"Move Left"), right = menu->appendItem(u"Move Right");
    menu->setItemEnabled(left, clicked > 0);
    menu->setItemEnabled(right, clicked >= 0 && clicked + 1 < int(shown.size()));
    menu->appendItem({});
    std::map<int, std::string> offered;
    for (auto const& [identifier, item] : registered_) {
        if (!isAllowed(identifier))
            continue;
        const bool isShown = std::ranges::find(shown, identifier) != shown.end();
        const int index = menu->appendItem(item.label);
        menu->setItemMark(index, isShown ? DesktopMenu::Mark::Checked : DesktopMenu::Mark::None);
        offered[index] = identifier;
    }
    const int chosen = menu->popUpAtPoint(place, nullptr);
    if (offered.contains(chosen)) {
        setItemShown(offered[chosen], menu->itemMark(chosen) == DesktopMenu::Mark::None);
    } else if (chosen == left || chosen == right) {
        std::swap(shown[std::size_t(clicked)],
                  shown[std::size_t(chosen == left ? clicked - 1 : clicked + 1)]);
        setItems(std::move(shown));
    }
}

std::string DesktopToolbar::choiceFile() const
{
    std::string const& settings = GetStartupDirectories().settings;
    return settings.empty() ? std::string() : settings + "/FrontEnd/Toolbars/" + identifier_;
}

void DesktopToolbar::readChoice()
{
    if (!isConfigurable_ || CleanStartFlag || !IsInReach(choiceFile()))
        return;
    std::ifstream file(choiceFile());
    for (std::string line; std::getline(file, line);)
        chosen_.push_back(line);
}

void DesktopToolbar::saveChoice() const
{
    if (choiceFile().empty() || !IsInReach(choiceFile()))
        return;
    const std::filesystem::path path(choiceFile());
    std::error_code error;
    std::filesystem::create_directories(path.parent_path(), error);
    std::ofstream file(path);
    for (std::string const& identifier : chosen_)
        file << identifier << '\n';
}
