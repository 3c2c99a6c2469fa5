#include "Platform/Toolkit/WindowChrome.h"

#include "Platform/Toolkit/AltLetters.h"

#include <QMenu>
#include <QMenuBar>
#include <QShortcut>
#include <QToolBar>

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
    menuBar_ = new QMenuBar(&window_);
    menuBar_->setNativeMenuBar(false);
    QSet<QChar> taken;
    for (FERef<MacMenu> const& menu : menus_) {
        menu->toolkitMenu()->setTitle(WithAltLetter(menu->toolkitMenu()->title(), taken));
        menuBar_->addMenu(menu->toolkitMenu());
    }
    auto* const toMenus = new QShortcut(Qt::Key_F10, menuBar_);
    QObject::connect(toMenus, &QShortcut::activated, menuBar_, [bar = menuBar_.data()] {
        bar->setFocus(Qt::MenuBarFocusReason);
        bar->setActiveAction(bar->actions().value(0));
    });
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
