#include "Platform/Menus/DesktopMenu.h"

#include "Foundation/Assertions.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/Temporarily.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/Toolkit/AltLetters.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/Toolkit/ProgramPainting.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/Toolkit/ToolkitTypes.h"

#include <algorithm>
#include <optional>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QPointer>
#include <QStyle>
#include <QStyleOptionMenuItem>
#include <QWidgetAction>
#include <QWindow>
#include <vector>

namespace {

QString withoutMnemonics(QString text)
{
    return text.replace(QLatin1Char('&'), QLatin1String("&&"));
}

// A file's name may be wider than the screen; its beginning and its end tell most.
QString toMenuText(std::u16string_view text)
{
    constexpr int mostCharacters = 60;
    const QFontMetrics font(QGuiApplication::font());
    return withoutMnemonics(
        font.elidedText(ToQString(text), Qt::ElideMiddle, mostCharacters * font.averageCharWidth()));
}

// Colours that the content brings along stay readable on it.
QBrush lightHighlight(QPalette const& palette)
{
    constexpr double strength = 0.3;
    const QColor ground = palette.color(QPalette::Base), marked = palette.color(QPalette::Highlight);
    const auto mixed = [](int one, int other) { return int(one + strength * (other - one)); };
    return QColor(mixed(ground.red(), marked.red()), mixed(ground.green(), marked.green()),
                  mixed(ground.blue(), marked.blue()));
}

// What a window shows of an item that the program draws, in the place of the plain one.
class PaintedItem final : public QWidget
{
public:
    PaintedItem(QMenu* menu, QAction* action, QAction const* plain, QSize const& size,
                DesktopMenu::ItemPainter painter)
        : QWidget(menu), menu_(menu), action_(action), plain_(plain), painter_(std::move(painter))
    {
        setMinimumSize(size);
        setMouseTracking(true);
        QObject::connect(menu, &QMenu::hovered, this, [this] { update(); });
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        const bool isHighlighted = menu_->activeAction() == action_;
        PaintByProgram(painter, rect(), isHighlighted ? lightHighlight(palette()) : palette().base(),
                       painter_);
        if (!plain_->isChecked())
            return;
        constexpr int margin = 2, extent = 10;
        QStyleOptionMenuItem mark;
        mark.initFrom(this);
        mark.rect = {margin, (height() - extent) / 2, extent, extent};
        style()->drawPrimitive(QStyle::PE_IndicatorMenuCheckMark, &mark, &painter, this);
    }

private:
    QMenu* const menu_;
    QAction* const action_;
    QAction const* const plain_;
    const DesktopMenu::ItemPainter painter_;
};

// Keys for which a menu of proposals has no use close it and go to the window.
class TypingGoesOn final : public QObject
{
public:
    TypingGoesOn(QMenu& menu, DesktopWindow const& window)
        : menu_(menu), window_(window.toolkitWidget()->windowHandle())
    {
        menu.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::KeyPress || isForMenu(static_cast<QKeyEvent const&>(*event)))
            return false;
        menu_.close();
        if (window_)
            InputQueue::shared().putBack(window_, *event);
        return true;
    }

private:
    static bool isForMenu(QKeyEvent const& press)
    {
        switch (press.key()) {
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_Home:
        case Qt::Key_End:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
        case Qt::Key_Tab:
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Escape:
            return !(press.modifiers() & ~Qt::KeypadModifier);
        default:
            return ToDesktopEvent(press).kind == EventKind::ModifiersChanged;
        }
    }

    QMenu& menu_;
    const QPointer<QWindow> window_;
};

// What the program draws has no letters of its own: those that are typed lead to the next item that begins
// so.
class TypedLetters final : public QObject
{
public:
    explicit TypedLetters(QMenu& menu) : menu_(menu) { menu.installEventFilter(this); }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        QString const typed = static_cast<QKeyEvent const*>(event)->text();
        const QList<QAction*> items = menu_.actions();
        if (typed.isEmpty() || !typed[0].isPrint() || typed[0].isSpace())
            return false;
        for (int step = 1; step <= items.size(); ++step) {
            QAction* const item = items[(items.indexOf(menu_.activeAction()) + step) % items.size()];
            const bool isPainted = qobject_cast<QWidgetAction*>(item) && item->isVisible();
            if (!isPainted || !item->text().startsWith(typed, Qt::CaseInsensitive))
                continue;
            menu_.setActiveAction(item);
            return true;
        }
        return false;
    }

private:
    QMenu& menu_;
};

// Shift-Return evaluates, but in a text it begins a new line, which no item says.
bool meansMoreInDocuments(DesktopEvent const& key, CommandOrOption command)
{
    constexpr int anyCellType = 0;
    const std::vector<CommandRecord> meant = TranslateKeyEvent(anyCellType, KeyContext::Plain, key);
    return key.text.isEmpty() && !meant.empty() && meant.front().command != command;
}

}

struct DesktopMenu::Item
{
    QAction* action = nullptr;
    QAction* painted = nullptr; // that shows in its place
    QKeySequence shownKey;      // which the window with the document takes
    String text;
    CommandRecord record;
    CountedRef<DesktopMenu> submenu;
    Mark mark = Mark::None;
    bool isEnabled = true;
    char16_t letter = 0;
    bool isDocument = false;

    void showText()
    {
        // The desktop's menus have no mark for a part.
        QString shown = (mark == Mark::Mixed ? QStringLiteral("– ") : QString()) + toMenuText(text);
        // They take this character for the mark of a letter, in keys too.
        const QKeySequence sequence = shownKey.isEmpty() ? action->shortcut() : shownKey;
        const QString key = sequence.toString(QKeySequence::NativeText);
        if (key.contains(QLatin1Char('&')) || !shownKey.isEmpty())
            shown += QLatin1Char('\t') + withoutMnemonics(key);
        action->setText(shown);
    }
};

struct DesktopMenu::Toolkit
{
    QMenu menu;
    String title;
    std::vector<std::unique_ptr<Item>> items;
    std::function<void(DesktopMenu&)> opening;
    QAction* chosen = nullptr; // while the menu pops up
    bool isPopUp = false;
    bool hasLetters = true;

    // Letters that hands know come first, and documents, which change from day to day, take none.
    void showLetters() const
    {
        QSet<QChar> taken;
        const auto show = [&](auto isMeant, auto withLetter) {
            for (auto const& item : items)
                if (isMeant(*item)) {
                    item->showText();
                    item->action->setText(withLetter(*item));
                }
        };
        const auto letter = [&](Item const& item) {
            return WithAltLetter(item.action->text(), taken, QChar(item.letter));
        };
        show([](Item const& item) { return item.letter != 0; }, letter);
        show([](Item const& item) { return !item.letter && !item.isDocument; }, letter);
        show([](Item const& item) { return !item.letter && item.isDocument; },
             [&](Item const& item) { return WithAltDigit(item.action->text(), taken); });
    }
};

DesktopMenu::DesktopMenu(std::u16string_view title) : toolkit_(std::make_unique<Toolkit>())
{
    setTitle(title);
    QObject::connect(&toolkit_->menu, &QMenu::aboutToShow, &toolkit_->menu, [this] {
        const CountedRef<DesktopMenu> held(this);
        const CallbackScope scope;
        if (const auto opening = toolkit_->opening)
            opening(*this);
        for (auto const& item : toolkit_->items)
            item->action->setEnabled(item->isEnabled);
        if (toolkit_->hasLetters)
            toolkit_->showLetters();
    });
    // A key finds out by itself whether its command can run now.
    QObject::connect(&toolkit_->menu, &QMenu::aboutToHide, &toolkit_->menu, [this] {
        for (auto const& item : toolkit_->items)
            item->action->setEnabled(true);
    });
}

DesktopMenu::~DesktopMenu() = default;

String DesktopMenu::title() const
{
    return toolkit_->title;
}

void DesktopMenu::setTitle(std::u16string_view title)
{
    toolkit_->title = String(title);
    toolkit_->menu.setTitle(toMenuText(title));
}

void DesktopMenu::setEnabled(bool enabled)
{
    toolkit_->menu.menuAction()->setEnabled(enabled);
}

DesktopMenu::Item* DesktopMenu::find(int index) const
{
    return index >= 1 && index <= count() ? toolkit_->items[std::size_t(index) - 1].get() : nullptr;
}

int DesktopMenu::count() const
{
    return int(toolkit_->items.size());
}

int DesktopMenu::appendItem(std::u16string_view text, CommandRecord const& record)
{
    return insertItem(count() + 1, text, record);
}

int DesktopMenu::insertItem(int index, std::u16string_view text, CommandRecord const& record)
{
    index = std::clamp(index, 1, count() + 1);
    auto item = std::make_unique<Item>();
    item->action = new QAction(toMenuText(text), &toolkit_->menu);
    item->action->setSeparator(text.empty());
    // Whoever holds the key until a print has stopped wants the calculation to go on.
    item->action->setAutoRepeat(record.command != CommandOrOption::EvaluatorAbort);
    item->text = String(text);
    item->record = record;
    toolkit_->menu.insertAction(find(index) ? find(index)->action : nullptr, item->action);
    QObject::connect(item->action, &QAction::triggered, &toolkit_->menu, [this, item = item.get()] {
        if (toolkit_->isPopUp) {
            toolkit_->chosen = item->action;
            return;
        }
        const CommandRecord chosen = item->record;
        const CallbackScope scope;
        RunUserCommand(chosen);
    });
    toolkit_->items.insert(toolkit_->items.begin() + (index - 1), std::move(item));
    return index;
}

int DesktopMenu::appendSubmenu(CountedRef<DesktopMenu> submenu)
{
    const int index = appendItem(submenu->title());
    find(index)->action->setMenu(&submenu->toolkit_->menu);
    find(index)->submenu = std::move(submenu);
    return index;
}

void DesktopMenu::appendItems(std::span<const MenuListItem> items)
{
    for (MenuListItem const& item : items) {
        if (!item.submenu.empty()) {
            auto submenu = CountedRef<DesktopMenu>::make(item.title);
            submenu->appendItems(item.submenu);
            appendSubmenu(std::move(submenu));
            continue;
        }
        const int index = appendItem(item.title, item.record);
        setItemEnabled(index, item.isEnabled);
        setItemMark(index, item.isMarked ? Mark::Checked : Mark::None);
        if (!item.key.isEmpty())
            setItemKey(index, item.key.toUTF8());
        find(index)->letter = item.letter;
        find(index)->isDocument = item.isDocument;
    }
}

void DesktopMenu::deleteItem(int index)
{
    if (!find(index))
        return;
    delete find(index)->action;
    toolkit_->items.erase(toolkit_->items.begin() + index - 1);
}

void DesktopMenu::removeAll()
{
    while (count() > 0)
        deleteItem(count());
}

CommandRecord const& DesktopMenu::itemRecord(int index) const
{
    static const CommandRecord none;
    return find(index) ? find(index)->record : none;
}

void DesktopMenu::setItemEnabled(int index, bool enabled)
{
    if (Item* const item = find(index))
        item->isEnabled = enabled;
}

void DesktopMenu::setItemMark(int index, Mark mark)
{
    Item* const item = find(index);
    if (!item)
        return;
    item->mark = mark;
    item->action->setCheckable(mark == Mark::Checked);
    item->action->setChecked(mark == Mark::Checked);
    item->showText();
}

DesktopMenu::Mark DesktopMenu::itemMark(int index) const
{
    return find(index) ? find(index)->mark : Mark::None;
}

void DesktopMenu::setItemKey(int index, std::string_view key)
{
    Item* const item = find(index);
    const DesktopEvent press = KeyPress(key);
    if (!item || !press.keyCode)
        return;
    const QKeySequence sequence(
        QKeyCombination(ToKeyboardModifiers(press.modifiers), Qt::Key(press.keyCode)));
    const bool isOnlyShown = meansMoreInDocuments(press, item->record.command);
    item->shownKey = isOnlyShown ? sequence : QKeySequence();
    item->action->setShortcut(isOnlyShown ? QKeySequence() : sequence);
    item->showText();
}

void DesktopMenu::setItemPainter(int index, Point const& size, ItemPainter painter)
{
    Item* const item = find(index);
    if (!item)
        return;
    auto* const action = new QWidgetAction(&toolkit_->menu);
    action->setText(item->action->text()); // which screen readers tell
    const QPoint extent = ToQPoint(size);
    action->setDefaultWidget(new PaintedItem(&toolkit_->menu, action, item->action,
                                             QSize(extent.x(), extent.y()), std::move(painter)));
    toolkit_->menu.insertAction(item->action, action);
    QObject::connect(action, &QAction::triggered, item->action, &QAction::trigger);
    item->action->setVisible(false);
    item->painted = action;
    toolkit_->menu.setContentsMargins(1, 1, 1, 1); // the menu's own frame stays in view
}

void DesktopMenu::setOpeningAction(std::function<void(DesktopMenu&)> action)
{
    toolkit_->opening = std::move(action);
}

bool DesktopMenu::isOpen() const
{
    return toolkit_->menu.isVisible();
}

int DesktopMenu::popUpAtPoint(Point const& point, DesktopWindow* window, int markedItem)
{
    if (!CheckThat(!NoLoopScope::isOpen()))
        return 0;
    const CountedRef<DesktopMenu> held(this);
    const CallbackScope scope;
    const Point place = window ? window->rootView()->convertPoint(point, nullptr) : point;
    const Temporarily poppedUp(toolkit_->isPopUp, true);
    toolkit_->chosen = nullptr;
    Item const* const marked = find(markedItem);
    QAction* const first = !marked ? nullptr : marked->painted ? marked->painted : marked->action;
    // From there the keys go on. A menu that a click opens forgets it while it comes up.
    toolkit_->menu.setActiveAction(first);
    if (first)
        QMetaObject::invokeMethod(
            first, [&menu = toolkit_->menu, first] { menu.setActiveAction(first); }, Qt::QueuedConnection);
    std::optional<TypedLetters> letters;
    if (toolkit_->hasLetters)
        letters.emplace(toolkit_->menu);
    // Who types on means what the choice has made, also with the keys that the desktop gave to the menu last.
    std::optional<PollScope> rest;
    const auto closing =
        QObject::connect(&toolkit_->menu, &QMenu::aboutToHide, &toolkit_->menu, [&] { rest.emplace(); });
    toolkit_->menu.exec(ToQPoint(place), first);
    QObject::disconnect(closing);
    if (rest)
        QGuiApplication::sync();
    rest.reset();
    const auto chosen = std::ranges::find_if(
        toolkit_->items, [this](auto const& item) { return item->action == toolkit_->chosen; });
    return toolkit_->chosen && chosen != toolkit_->items.end() ? int(chosen - toolkit_->items.begin()) + 1
                                                               : 0;
}

int DesktopMenu::popUpWhileTyping(Point const& point, DesktopWindow& window)
{
    const TypingGoesOn typing(toolkit_->menu, window);
    const Temporarily withoutLetters(toolkit_->hasLetters, false);
    return popUpAtPoint(point, &window, 1);
}

QMenu* DesktopMenu::toolkitMenu() const
{
    return &toolkit_->menu;
}
