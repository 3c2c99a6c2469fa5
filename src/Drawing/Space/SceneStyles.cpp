#include "Drawing/Space/SceneStyles.h"

#include <algorithm>
#include <utility>

SceneColor::SceneColor(RGBColor const& color)
    : red(float(color.red) / 65535), green(float(color.green) / 65535), blue(float(color.blue) / 65535)
{}

RGBColor SceneColor::toRGBColor() const
{
    const auto component = [](float value) {
        return std::uint16_t(std::clamp(value, 0.0f, 1.0f) * 65535 + 0.5f);
    };
    return {component(red), component(green), component(blue)};
}

SurfaceLook::SurfaceLook(TypedColor const& typed, double opacity)
    : color(TypedColorToRGBColor(typed, SurfacePart::Diffuse)), opacity(opacity), isLit(typed.isSurface)
{
    if (!isLit)
        return;
    specular = SceneColor(TypedColorToRGBColor(typed, SurfacePart::Specular));
    glow = SceneColor(TypedColorToRGBColor(typed, SurfacePart::Glow));
    specularExponent = typed.specularExponent;
}

SurfaceLook::SurfaceLook(TypedColor const& face, TypedColor const& glowColor, TypedColor const& specularColor,
                         double specularExponent, double opacity)
    : SurfaceLook(glowColor, opacity)
{
    if (face == TypedColor{} && specularColor == TypedColor{})
        return;
    glow = std::exchange(color, SceneColor(TypedColorToRGBColor(face)));
    specular = SceneColor(TypedColorToRGBColor(specularColor));
    this->specularExponent = specularExponent;
    isLit = true;
}
