// Colours as options hold them: none, automatic, or components in the space in which they were written.
#pragma once

#include "Foundation/Geometry.h"

#include <array>

class ExprObject;
class ExprRef;

enum class ColorType : std::uint16_t
{
    None = 0,
    Automatic = 1,
    RGB = 2,
    HueOnly = 3,       // one component
    HueSaturation = 4, // two
    Hue = 5,           // three
    CMYK = 6,
    Gray = 7,
    System = 8 // a colour of the desktop, by name
};

constexpr std::uint16_t OpaqueColor = 65535;

// One colour without its opacity. Components that the type does not use are zero.
struct ColorPart
{
    ColorType type = ColorType::None;
    std::array<std::uint16_t, 4> components = {};

    friend constexpr bool operator==(ColorPart const&, ColorPart const&) = default;
};

// The colour of a surface also has what it emits and how it reflects.
enum class SurfacePart
{
    Diffuse = 0,
    Glow = 1,
    Specular = 2
};

// Compared and hashed as a whole: whatever is not given is zero. A new one is the empty colour.
struct TypedColor
{
    double specularExponent = 0;
    char const* systemName = nullptr;    // interned
    std::array<ColorPart, 3> parts = {}; // by SurfacePart
    std::uint16_t opacity = OpaqueColor;
    std::uint32_t isSurface = false;
    // Of a surface: bit n says that part n was written.
    std::uint32_t givenParts = 0;

    TypedColor() = default;
    explicit TypedColor(RGBColor const& color, std::uint16_t opacity = OpaqueColor);

    ColorType type() const { return parts[0].type; }
    // Whether it names a colour, and not None or Automatic.
    bool isColor() const { return type() > ColorType::Automatic; }

    friend bool operator==(TypedColor const&, TypedColor const&) = default;
};
// Remembered results are found by its bits, so there is no padding.
static_assert(sizeof(TypedColor) == sizeof(double) + sizeof(char const*) + 3 * sizeof(ColorPart) +
                                        sizeof(std::uint16_t) + 2 * sizeof(std::uint32_t));

enum class SurfaceForms : bool
{
    Refused,
    Allowed
};

// Whether the expression is a colour: RGBColor, GrayLevel, Hue, CMYKColor with or without an opacity, None,
// Automatic, the name of a system colour, and, when allowed, Glow, Specularity, SurfaceColor and lists of
// them. The colour is cleared first.
[[nodiscard]] bool ReadTypedColor(ExprObject const* expression, TypedColor& color,
                                  SurfaceForms surfaceForms = SurfaceForms::Refused,
                                  bool* hasOpacity = nullptr);
ExprRef TypedColorToExpr(TypedColor const& color);

// One directive of a surface laid into the colour, or a whole description; false when it is malformed.
// With `replaceWhole` a plain colour takes the place of everything but the opacity.
bool ReadSurfaceColorItem(ExprObject const* expression, TypedColor& color, bool replaceWhole);
[[nodiscard]] bool ReadSurfaceColor(ExprObject const* expression, TypedColor& color, bool replaceWhole);

// The colour on the screen, whatever its type.
RGBColor TypedColorToRGBColor(TypedColor const& color, SurfacePart part = SurfacePart::Diffuse);
// The colour laid over a background, with its own opacity or the one given.
RGBColor TypedColorBlendToRGBColor(TypedColor const& color, RGBColor const& background);
RGBColor TypedColorBlendToRGBColor(TypedColor const& color, RGBColor const& background, double opacity);

// How the desktop's colours are found, by name; white until start-up sets it.
using SystemColorFunction = RGBColor (*)(char const* name);
void SetSystemColorFunction(SystemColorFunction function);
