#include "Graphics/SettingsByHand.h"

#include "Expressions/BuiltinSymbols.h"
#include "Graphics/ForEachGraphic.h"
#include "Options/CommandNumbers.h"

#include <algorithm>

namespace {

using enum CommandOrOption;
constexpr CommandOrOption SettingsInPlane[] = {GraphicsBoxOptionsImageSize, GraphicsBoxOptionsImageMargins};
constexpr CommandOrOption SettingsInSpace[] = {
    Graphics3DBoxOptionsImageSize,  Graphics3DBoxOptionsImageMargins, Graphics3DBoxOptionsViewPoint,
    Graphics3DBoxOptionsViewCenter, Graphics3DBoxOptionsViewVertical, Graphics3DBoxOptionsViewAngle};

// False keeps nothing, True whatever was set before, Automatic what was changed by hand.
std::vector<OptionRule> settingsFor(GraphicRoot const& graphic, BoxOptions const& before,
                                    std::uint64_t changedByHand)
{
    ExprObject const* const choice = graphic.option(GraphicOption::PreserveImageOptions).display();
    if (choice == BuiltinSymbol(Symbol::True))
        changedByHand = ~std::uint64_t{};
    else if (choice == BuiltinSymbol(Symbol::False))
        changedByHand = 0;

    const std::span<CommandOrOption const> inPlane(SettingsInPlane), inSpace(SettingsInSpace);
    std::vector<OptionRule> settings;
    for (const CommandOrOption setting : graphic.is(BoxTypeNumber::GraphicsBox) ? inPlane : inSpace) {
        const int place = setting - graphic.type().firstOption;
        if (before.hasOption(setting) && (changedByHand >> place & 1))
            settings.push_back({setting, false, before.indexedOption(place)->written()});
    }
    return settings;
}

}

void SettingsByHand::gather(Box& tree)
{
    ForEachGraphic(tree, [this](GraphicRoot const& graphic) {
        graphics.push_back({BoxOptionsRef(graphic.optionValues()), graphic.optionsByHand()});
    });
}

void SettingsByHand::giveTo(Box& tree)
{
    auto next = graphics.begin();
    ForEachGraphic(tree, [&](GraphicRoot& graphic) {
        if (next == graphics.end())
            return;
        // Where something else stands now, it begins anew.
        if (next->options->shared() == graphic.optionValues()->shared())
            if (const auto settings = settingsFor(graphic, *next->options, next->changedByHand);
                !settings.empty())
                ChangeGraphicOptions(graphic, settings);
        ++next;
    });
    graphics.erase(graphics.begin(), next);
}
