#include "Platform/Menus/ProgramMenus.h"

#include "Foundation/Everlasting.h"
#include "Platform/MacWindow.h"
#include "Platform/Toolkit/WindowOrder.h"

#include <QMenu>
#include <QWidget>

namespace {

std::vector<FERef<MacMenu>>& programMenus()
{
    static Everlasting<std::vector<FERef<MacMenu>>> only;
    return *only;
}

}

void SetProgramMenus(std::span<const FERef<MacMenu>> menus)
{
    programMenus().assign(menus.begin(), menus.end());
    for (MacWindow* const window : WindowOrder::all())
        AddMenuKeys(*window);
}

void AddMenuKeys(MacWindow& window)
{
    for (FERef<MacMenu> const& menu : programMenus())
        window.toolkitWidget()->addAction(menu->toolkitMenu()->menuAction());
}
