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

// What was changed by hand stays until the kernel says something else than before. Files don't tell what was
// changed: of their graphics all stays that the kernel leaves open.
bool staysAutomatically(int place, BoxOptions const& before, BoxOptions const* asMade, BoxOptions const& now)
{
    const auto written = [place](BoxOptions const& options) {
        return options.indexedOption(place)->written();
    };
    if (!asMade)
        return !(now.optionsPresent() >> place & 1);
    return written(before) != written(*asMade) && written(now) == written(*asMade);
}

// False keeps nothing, True whatever was set before.
std::vector<OptionRule> settingsFor(GraphicRoot const& graphic, BoxOptions const& before,
                                    BoxOptions const* asMade)
{
    ExprObject const* const choice = graphic.option(GraphicOption::PreserveImageOptions).display();
    if (choice == BuiltinSymbol(Symbol::False))
        return {};

    const std::span<CommandOrOption const> inPlane(SettingsInPlane), inSpace(SettingsInSpace);
    std::vector<OptionRule> settings;
    for (const CommandOrOption setting : graphic.is(BoxTypeNumber::GraphicsBox) ? inPlane : inSpace) {
        const int place = setting - graphic.type().firstOption;
        if (before.hasOption(setting) && (choice == BuiltinSymbol(Symbol::True) ||
                                          staysAutomatically(place, before, asMade, *graphic.optionValues())))
            settings.push_back({setting, false, before.indexedOption(place)->written()});
    }
    return settings;
}

}

void SettingsByHand::gather(Box& tree)
{
    ForEachGraphic(tree, [this](GraphicRoot const& graphic) {
        graphics.push_back({BoxOptionsRef(graphic.optionValues()), graphic.optionsAsMade()});
    });
}

void SettingsByHand::giveTo(Box& tree)
{
    auto next = graphics.begin();
    ForEachGraphic(tree, [&](GraphicRoot& graphic) {
        graphic.keepOptionsAsMade();
        if (next == graphics.end())
            return;
        // Where something else stands now, it begins anew.
        if (next->options->shared() == graphic.optionValues()->shared())
            if (const auto settings = settingsFor(graphic, *next->options, next->asMade.get());
                !settings.empty())
                ChangeGraphicOptions(graphic, settings);
        ++next;
    });
    graphics.erase(graphics.begin(), next);
}
