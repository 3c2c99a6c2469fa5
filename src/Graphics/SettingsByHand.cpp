#include "Graphics/SettingsByHand.h"

#include "Graphics/GraphEditRootBox.h"

#include <algorithm>

namespace {

template <class Function>
void forEachGraphic(Box& box, Function const& function)
{
    if (box.isGraphicsRoot()) {
        if (auto* const graphic = dynamic_cast<GraphEditRootBox*>(&box))
            function(*graphic);
        return;
    }
    for (BoxSlot const& child : box.children())
        if (child)
            forEachGraphic(*child, function);
}

}

void SettingsByHand::gather(Box& tree)
{
    forEachGraphic(tree, [this](GraphEditRootBox const& graphic) {
        graphics.push_back({graphic.typeNumber(), graphic.optionsByHand()});
    });
}

void SettingsByHand::giveTo(Box& tree)
{
    auto next = graphics.begin();
    forEachGraphic(tree, [&](GraphEditRootBox& graphic) {
        if (next == graphics.end())
            return;
        // Where something else stands now, it begins anew.
        if (next->type == graphic.typeNumber() && !next->options.empty())
            ChangeGraphicOptions(graphic, next->options);
        ++next;
    });
    graphics.erase(graphics.begin(), next);
}
