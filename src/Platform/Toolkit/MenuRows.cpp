#include "Platform/Toolkit/MenuRows.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <QApplication>
#include <QCursor>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QStyleOptionMenuItem>
#include <QTimer>
#include <utility>

// Tells when the mouse touches the top of the window.
class MenuRows::TopEdge final : public QWidget
{
public:
    TopEdge(QWidget& window, std::function<void()> touched) : QWidget(&window), touched_(std::move(touched))
    {}

private:
    void enterEvent(QEnterEvent*) override { touched_(); }

    std::function<void()> touched_;
};

// Has the keyboard only while one of its menus is open: what is typed afterwards is for the document.
class MenuRows::Row final : public QMenuBar
{
public:
    explicit Row(MenuRows& all) : QMenuBar(&all), all_(all) { setNativeMenuBar(false); }

    void setMenus(std::vector<QMenu*> const& menus)
    {
        if (menus == menus_)
            return;
        for (QMenu* const menu : menus_) {
            menu->removeEventFilter(this);
            menu->disconnect(this);
            menu->disconnect(&all_);
        }
        clear();
        menus_ = menus;
        for (QMenu* const menu : menus_) {
            addMenu(menu);
            menu->installEventFilter(this);
            QObject::connect(menu, &QMenu::aboutToShow, &all_, &QWidget::raise);
            QObject::connect(menu, &QMenu::aboutToHide, this, &Row::giveKeysBack, Qt::QueuedConnection);
        }
    }

    int widthOf(QMenu const& menu) const
    {
        QStyleOptionMenuItem option;
        initStyleOption(&option, menu.menuAction());
        const QSize text = fontMetrics().size(Qt::TextShowMnemonic, menu.title());
        return style()->sizeFromContents(QStyle::CT_MenuBarItem, &option, text, this).width() +
               style()->pixelMetric(QStyle::PM_MenuBarItemSpacing, nullptr, this);
    }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        // A tap on Alt alone would lead here, too.
        if (event->type() == QEvent::ShortcutOverride)
            return false;
        auto* const menu = qobject_cast<QMenu*>(object);
        if (!menu || event->type() != QEvent::KeyPress ||
            static_cast<QKeyEvent const*>(event)->key() != Qt::Key_Escape)
            return QMenuBar::eventFilter(object, event);
        menu->hide();
        giveKeysBack();
        return true;
    }

protected:
    // From the last menu of a row to the first of the next one, and back.
    void keyPressEvent(QKeyEvent* event) override
    {
        const int direction = event->key() == Qt::Key_Right ? 1 : event->key() == Qt::Key_Left ? -1 : 0;
        const QList<QAction*> actions = this->actions();
        Row* const other = direction ? all_.beside(*this, direction) : nullptr;
        if (!other || activeAction() != (direction > 0 ? actions.last() : actions.first()))
            return QMenuBar::keyPressEvent(event);
        setActiveAction(nullptr);
        other->setActiveAction(direction > 0 ? other->actions().first() : other->actions().last());
    }

    void focusInEvent(QFocusEvent* event) override
    {
        QMenuBar::focusInEvent(event);
        all_.raise();
    }

    void focusOutEvent(QFocusEvent* event) override
    {
        QMenuBar::focusOutEvent(event);
        all_.goBehindSoon();
    }

private:
    void giveKeysBack()
    {
        if (hasFocus() && !QApplication::activePopupWidget()) {
            QKeyEvent end(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
            QMenuBar::keyPressEvent(&end);
        }
        all_.goBehindSoon();
    }

    MenuRows& all_;
    std::vector<QMenu*> menus_;
};

MenuRows::MenuRows(QWidget& window, std::vector<QMenu*> menus)
    : QWidget(&window), menus_(std::move(menus)), rows_{new Row(*this)},
      edge_(new TopEdge(window, [this] { showForPointer(); }))
{
    rows_.front()->setMenus(menus_);
}

MenuRows::~MenuRows()
{
    delete edge_.data();
}

void MenuRows::setBehindContent(bool isBehind)
{
    using namespace std::chrono_literals;
    isBehind_ = isBehind;
    edge_->setVisible(isBehind);
    raise();
    if (isBehind)
        QTimer::singleShot(3s, this, &MenuRows::goBehind); // the user has seen where they are
}

// The pointer may be past them already, and never leave them.
void MenuRows::showForPointer()
{
    using namespace std::chrono_literals;
    raise();
    QTimer::singleShot(500ms, this, &MenuRows::goBehind);
}

void MenuRows::goBehindSoon()
{
    QMetaObject::invokeMethod(this, &MenuRows::goBehind, Qt::QueuedConnection);
}

void MenuRows::goBehind()
{
    const bool isPointedAt = rect().contains(mapFromGlobal(QCursor::pos()));
    if (!isBehind_ || isPointedAt || isAncestorOf(QApplication::focusWidget()) ||
        QApplication::activePopupWidget())
        return;
    lower();
    edge_->raise();
}

void MenuRows::leaveEvent(QEvent*)
{
    goBehindSoon();
}

std::vector<std::vector<QMenu*>> MenuRows::divide(int width) const
{
    std::vector<std::vector<QMenu*>> rows(1);
    const QMenuBar& bar = *rows_.front();
    const int margins = 2 * (style()->pixelMetric(QStyle::PM_MenuBarHMargin, nullptr, &bar) +
                             style()->pixelMetric(QStyle::PM_MenuBarPanelWidth, nullptr, &bar));
    int used = margins;
    for (QMenu* const menu : menus_) {
        const int needed = rows_.front()->widthOf(*menu);
        if (used + needed > width && !rows.back().empty()) {
            rows.emplace_back();
            used = margins;
        }
        rows.back().push_back(menu);
        used += needed;
    }
    return rows;
}

int MenuRows::heightForWidth(int width) const
{
    if (std::exchange(measuredWidth_, width) != width)
        measuredHeight_ = int(divide(width).size()) * rows_.front()->heightForWidth(width);
    return measuredHeight_;
}

// With other letters all have another size.
void MenuRows::changeEvent(QEvent* event)
{
    measuredWidth_ = -1;
    QWidget::changeEvent(event);
}

void MenuRows::resizeEvent(QResizeEvent*)
{
    constexpr int edgeHeight = 2;
    edge_->setGeometry(0, 0, width(), edgeHeight);
    const std::vector<std::vector<QMenu*>> wanted = divide(width());
    while (rows_.size() < wanted.size())
        rows_.push_back(new Row(*this));
    int top = 0;
    for (std::size_t i = 0; i < rows_.size(); ++i) {
        Row& row = *rows_[i];
        row.setVisible(i < wanted.size());
        row.setMenus(i < wanted.size() ? wanted[i] : std::vector<QMenu*>());
        const int height = rows_.front()->heightForWidth(width());
        row.setGeometry(0, top, width(), height);
        top += height;
    }
}

MenuRows::Row* MenuRows::beside(Row const& row, int direction) const
{
    const auto place = std::ranges::find(rows_, &row) - rows_.begin() + direction;
    const bool isThere = place >= 0 && place < std::ptrdiff_t(rows_.size());
    return isThere && !rows_[std::size_t(place)]->actions().isEmpty() ? rows_[std::size_t(place)] : nullptr;
}

void MenuRows::openFirst()
{
    rows_.front()->setActiveAction(rows_.front()->actions().value(0));
}
