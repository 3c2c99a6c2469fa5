#include "Drawing/LegibleText.h"

#include "Options/Font.h"

#include <algorithm>
#include <cmath>

namespace {

bool isKeptLegible = false;

constexpr int Most = 0xFFFF;

// As the guidelines for accessible pages define them.
double luminance(RGBColor const& color)
{
    const auto linear = [](std::uint16_t part) {
        const double share = double(part) / Most;
        return share <= 0.04045 ? share / 12.92 : std::pow((share + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.red) + 0.7152 * linear(color.green) + 0.0722 * linear(color.blue);
}

double contrast(RGBColor const& a, RGBColor const& b)
{
    const auto [darker, lighter] = std::minmax({luminance(a), luminance(b)});
    return (lighter + 0.05) / (darker + 0.05);
}

bool isLegible(RGBColor const& color, RGBColor const& ground)
{
    constexpr double least = 4.5;
    return contrast(color, ground) >= least;
}

// Whatever lets something through lies on a dark page.
RGBColor onScreen(TypedColor const& ground)
{
    return TypedColorBlendToRGBColor(ground, {});
}

template <class Change>
RGBColor changed(RGBColor const& color, Change change)
{
    const auto part = [&](std::uint16_t value) {
        return std::uint16_t(std::clamp(change(int(value)), 0, Most));
    };
    return {part(color.red), part(color.green), part(color.blue)};
}

}

LegibleTextScope::LegibleTextScope(bool isOn) : setting(isKeptLegible, isOn)
{}

bool IsDarkGround(RGBColor const& ground)
{
    return contrast(ground, {Most, Most, Most}) > contrast(ground, {});
}

bool IsSeenOn(RGBColor const& color, RGBColor const& ground)
{
    constexpr double least = 3;
    return contrast(color, ground) >= least;
}

RGBColor LegibleColor(RGBColor const& color, RGBColor const& ground)
{
    if (isLegible(color, ground))
        return color;
    // Dark becomes light, and light dark. That is enough for all but strong colours.
    const auto [least, most] = std::minmax({int(color.red), int(color.green), int(color.blue)});
    const int shift = Most - least - most;
    const RGBColor turned = changed(color, [=](int part) { return part + shift; });
    if (isLegible(turned, ground))
        return turned;
    constexpr int steps = 32;
    const int end = IsDarkGround(ground) ? Most : 0;
    for (int step = 1; step < steps; ++step) {
        const RGBColor nearer = changed(color, [=](int part) { return part + (end - part) * step / steps; });
        if (isLegible(nearer, ground))
            return nearer;
    }
    return changed(color, [end](int) { return end; });
}

RGBColor ShownFontColor(Font const* font)
{
    TypedColor const& ground = font->background;
    if (!isKeptLegible || !ground.isColor())
        return font->color;
    struct Known
    {
        RGBColor color;
        TypedColor ground;
        RGBColor shown;
    };
    static Known last;
    if (last.color != font->color || !(last.ground == ground))
        last = {font->color, ground, LegibleColor(font->color, onScreen(ground))};
    return last.shown;
}
