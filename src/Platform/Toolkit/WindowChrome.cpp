#include "Platform/Toolkit/WindowChrome.h"

#include "Platform/Toolkit/AltLetters.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QShortcut>
#include <QToolBar>

namespace {

// Has the keyboard only while one of its menus is open: what is typed afterwards is for the document.
class DocumentMenuBar final : public QMenuBar
{
public:
    using QMenuBar::QMenuBar;

    void add(QMenu* menu)
    {
        addMenu(menu);
        menu->installEventFilter(this);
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
    void giveKeysBack()
    {
        if (!hasFocus() || QApplication::activePopupWidget())
            return;
        QKeyEvent end(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        keyPressEvent(&end);
    }
};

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
    return (menuBar_ ? menuBar_->heightForWidth(width) : 0) +
           (isToolbarShown() ? toolbar_->toolkitToolbar()->sizeHint().height() : 0);
}

void WindowChrome::layOut(int width)
{
    const int menuHeight = menuBar_ ? menuBar_->heightForWidth(width) : 0;
    if (menuBar_)
        menuBar_->setGeometry(0, 0, width, menuHeight);
    if (isToolbarShown())
        toolbar_->toolkitToolbar()->setGeometry(0, menuHeight, width,
                                                toolbar_->toolkitToolbar()->sizeHint().height());
}
