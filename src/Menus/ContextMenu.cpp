#include "Menus/ContextMenu.h"

#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Menus/MenuBar.h"
#include "Menus/MenuSpecification.h"
#include "Resources/ResourceExpressions.h"

#include <algorithm>

void PopUpContextMenu(MacWindow* window, std::string_view place, NPoint point)
{
    const std::optional<MenuSpecification> setup =
        ReadMenuSpecification(GetResourceExpression(TextResource::ContextMenuSetup).get());
    if (!setup)
        return;
    auto const specification = std::ranges::find_if(
        setup->items, [&](MenuSpecification const& menu) { return ToUTF8(menu.title.view()) == place; });
    if (specification == setup->items.end())
        return;
    const auto menu = FERef<MacMenu>::make();
    menu->appendItems(CurrentMenuItems(*specification, window));
    if (const int chosen = menu->popUpAtPoint(point, nullptr)) {
        const MenuCommandRecord record = menu->itemRecord(chosen);
        DispatchMenuCommand(record);
    }
}
