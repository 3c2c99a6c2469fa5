#include "Platform/Toolkit/WindowChrome.h"

#include "Platform/Toolkit/AltLetters.h"
#include "Platform/Toolkit/MenuRows.h"

#include <QMenu>
#include <QShortcut>
#include <QToolBar>

WindowChrome::~WindowChrome()
{
    if (toolbar_)
        toolbar_->attach(nullptr);
}

// The same menus serve all windows.
void WindowChrome::setMenus(std::span<const CountedRef<DesktopMenu>> menus)
{
    menus_.assign(menus.begin(), menus.end());
    delete menuBar_.data();
    if (menus_.empty())
        return;
    QSet<QChar> taken;
    std::vector<QMenu*> shown;
    for (CountedRef<DesktopMenu> const& menu : menus_) {
        shown.push_back(menu->toolkitMenu());
        shown.back()->setTitle(WithAltLetter(shown.back()->title(), taken));
    }
    menuBar_ = new MenuRows(window_, std::move(shown));
    QObject::connect(new QShortcut(Qt::Key_F10, menuBar_), &QShortcut::activated, menuBar_,
                     &MenuRows::openFirst);
    menuBar_->show();
}

void WindowChrome::setMenusBehindContent(bool isBehind)
{
    if (menuBar_)
        menuBar_->setBehindContent(isBehind);
}

int WindowChrome::menuHeight(int width) const
{
    return menuBar_ && !menuBar_->isBehindContent() ? menuBar_->heightForWidth(width) : 0;
}

void WindowChrome::setToolbar(DesktopWindow* window, CountedRef<DesktopToolbar> toolbar)
{
    if (toolbar_)
        toolbar_->attach(nullptr);
    toolbar_ = std::move(toolbar);
    if (!toolbar_)
        return;
    toolbar_->attach(window);
    toolbar_->toolkitToolbar()->setParent(&window_);
    toolbar_->toolkitToolbar()->setAutoFillBackground(true); // menus may wait behind it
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
        menuBar_->setGeometry(0, 0, width, menuBar_->heightForWidth(width));
    if (isToolbarShown())
        toolbar_->toolkitToolbar()->setGeometry(0, menuHeight(width), width,
                                                toolbar_->toolkitToolbar()->sizeHint().height());
}
