#include "Platform/Menus/ProgramMenus.h"

#include "Foundation/Everlasting.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Toolkit/WindowOrder.h"

#include <QMenu>
#include <QWidget>

namespace {

std::vector<CountedRef<DesktopMenu>>& programMenus()
{
    static Everlasting<std::vector<CountedRef<DesktopMenu>>> only;
    return *only;
}

}

void SetProgramMenus(std::span<const CountedRef<DesktopMenu>> menus)
{
    programMenus().assign(menus.begin(), menus.end());
    for (DesktopWindow* const window : WindowOrder::all())
        AddMenuKeys(*window);
}

void AddMenuKeys(DesktopWindow& window)
{
    for (CountedRef<DesktopMenu> const& menu : programMenus())
        window.toolkitWidget()->addAction(menu->toolkitMenu()->menuAction());
}
