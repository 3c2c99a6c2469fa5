#include "Platform/Toolkit/WindowChrome.h"

#include "Platform/Toolkit/AltLetters.h"

#include <chrono>
#include <functional>
#include <QApplication>
#include <QCursor>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QShortcut>
#include <QTimer>
#include <QToolBar>
#include <utility>

namespace {

// Tells when the mouse touches the top of the window.
class TopEdge final : public QWidget
{
public:
    TopEdge(QWidget* window, std::function<void()> touched) : QWidget(window), touched_(std::move(touched)) {}

private:
    void enterEvent(QEnterEvent*) override { touched_(); }

    std::function<void()> touched_;
};

// Has the keyboard only while one of its menus is open: what is typed afterwards is for the document.
class DocumentMenuBar final : public QMenuBar
{
public:
    explicit DocumentMenuBar(QWidget* window)
        : QMenuBar(window), edge_(new TopEdge(window, [this] { raise(); }))
    {}
    ~DocumentMenuBar() override { delete edge_.data(); }

    // Behind the content it keeps its keys, and its menus their places.
    void setBehindContent(bool isBehind)
    {
        using namespace std::chrono_literals;
        isBehind_ = isBehind;
        edge_->setVisible(isBehind);
        raise();
        if (isBehind)
            QTimer::singleShot(3s, this, &DocumentMenuBar::goBehind); // the user has seen where they are
    }

    bool isBehindContent() const { return isBehind_; }

    void layOut(int width, int height)
    {
        constexpr int edgeHeight = 2;
        setGeometry(0, 0, width, height);
        edge_->setGeometry(0, 0, width, edgeHeight);
    }

    void add(QMenu* menu)
    {
        addMenu(menu);
        menu->installEventFilter(this);
        QObject::connect(menu, &QMenu::aboutToShow, this, &QWidget::raise);
        QObject::connect(menu, &QMenu::aboutToHide, this, &DocumentMenuBar::giveKeysBack,
                         Qt::QueuedConnection);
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

private:
    void leaveEvent(QEvent* event) override
    {
        QMenuBar::leaveEvent(event);
        QMetaObject::invokeMethod(this, &DocumentMenuBar::goBehind, Qt::QueuedConnection);
    }

    void focusInEvent(QFocusEvent* event) override
    {
        QMenuBar::focusInEvent(event);
        raise();
    }

    void focusOutEvent(QFocusEvent* event) override
    {
        QMenuBar::focusOutEvent(event);
        QMetaObject::invokeMethod(this, &DocumentMenuBar::goBehind, Qt::QueuedConnection);
    }

    void giveKeysBack()
    {
        if (QApplication::activePopupWidget())
            return;
        if (hasFocus()) {
            QKeyEvent end(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
            keyPressEvent(&end);
        }
        goBehind();
    }

    void goBehind()
    {
        const bool isPointedAt = rect().contains(mapFromGlobal(QCursor::pos()));
        if (!isBehind_ || isPointedAt || hasFocus() || QApplication::activePopupWidget())
            return;
        lower();
        edge_->raise();
    }

    QPointer<TopEdge> edge_;
    bool isBehind_ = false;
};

DocumentMenuBar* documentBar(QMenuBar* bar)
{
    return static_cast<DocumentMenuBar*>(bar);
}

}

WindowChrome::~WindowChrome()
{
    if (toolbar_)
        toolbar_->attach(nullptr);
}

// The same menus serve all windows.
void WindowChrome::setMenus(std::span<const FERef<MacMenu>> menus)
{
    menus_.assign(menus.begin(), menus.end());
    delete menuBar_.data();
    if (menus_.empty())
        return;
    auto* const bar = new DocumentMenuBar(&window_);
    menuBar_ = bar;
    menuBar_->setNativeMenuBar(false);
    QSet<QChar> taken;
    for (FERef<MacMenu> const& menu : menus_) {
        menu->toolkitMenu()->setTitle(WithAltLetter(menu->toolkitMenu()->title(), taken));
        bar->add(menu->toolkitMenu());
    }
    auto* const toMenus = new QShortcut(Qt::Key_F10, menuBar_);
    QObject::connect(toMenus, &QShortcut::activated, menuBar_,
                     [bar] { bar->setActiveAction(bar->actions().value(0)); });
    menuBar_->show();
}

void WindowChrome::setMenusBehindContent(bool isBehind)
{
    if (menuBar_)
        documentBar(menuBar_)->setBehindContent(isBehind);
}

int WindowChrome::menuHeight(int width) const
{
    return menuBar_ && !documentBar(menuBar_)->isBehindContent() ? menuBar_->heightForWidth(width) : 0;
}

void WindowChrome::setToolbar(MacWindow* window, FERef<MacToolbar> toolbar)
{
    if (toolbar_)
        toolbar_->attach(nullptr);
    toolbar_ = std::move(toolbar);
    if (!toolbar_)
        return;
    toolbar_->attach(window);
    toolbar_->toolkitToolbar()->setParent(&window_);
    toolbar_->toolkitToolbar()->show();
}

void WindowChrome::showToolbar(bool shown)
{
    if (toolbar_)
        toolbar_->toolkitToolbar()->setVisible(shown);
}

bool WindowChrome::isToolbarShown() const
{
    return toolbar_ && !toolbar_->toolkitToolbar()->isHidden();
}

int WindowChrome::height(int width) const
{
    return menuHeight(width) + (isToolbarShown() ? toolbar_->toolkitToolbar()->sizeHint().height() : 0);
}

void WindowChrome::layOut(int width)
{
    if (menuBar_)
        documentBar(menuBar_)->layOut(width, menuBar_->heightForWidth(width));
    if (isToolbarShown())
        toolbar_->toolkitToolbar()->setGeometry(0, menuHeight(width), width,
                                                toolbar_->toolkitToolbar()->sizeHint().height());
}
