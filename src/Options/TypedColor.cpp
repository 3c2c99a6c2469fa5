#include "Options/TypedColor.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/InternedStrings.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr double FullComponent = 65535;

constexpr char const* SystemColorNames[] = {
    "Palette",    "PaletteButton", "DialogButton", "ModalDialog", "ModelessDialog", "DialogText",
    "WindowText", "TooltipText",   "Window",       "Menu",        "HighlightText",  "DialogTextDisabled",
    "Tooltip",    "TooltipFrame",  "Highlight",    "Toolbar",     "PanelBackground"};

RGBColor white(char const*)
{
    return {65535, 65535, 65535};
}

SystemColorFunction systemColor = white;

std::uint16_t componentOf(double value)
{
    return std::uint16_t(std::clamp(value, 0.0, 1.0) * FullComponent + 0.5);
}

bool readComponent(ExprObject const* value, std::uint16_t& out)
{
    if (!value->fitsMachineNumber())
        return false;
    out = componentOf(value->realValue());
    return true;
}

struct ColorHead
{
    Symbol head;
    ColorType type;
    int components;
};

// The heads with as many arguments as components, or one more for the opacity. A hue with four arguments is
// one of three.
constexpr ColorHead ColorHeads[] = {{Symbol::RGBColor, ColorType::RGB, 3},
                                    {Symbol::GrayLevel, ColorType::Gray, 1},
                                    {Symbol::CMYKColor, ColorType::CMYK, 4},
                                    {Symbol::Hue, ColorType::Hue, 3}};

bool readComponents(ExprObject const* expression, ColorHead const& kind, TypedColor& color, bool& hasOpacity)
{
    // The components may stand in a list.
    ExprObject const* const values =
        expression->length() == 1 && expression->part(1)->isList() ? expression->part(1) : expression;
    const int count = values->length();
    const bool isShortHue = kind.type == ColorType::Hue && count < kind.components;
    const int components = isShortHue ? count : kind.components;
    if (count < 1 || (count != components && count != components + 1))
        return false;
    ColorPart& part = color.parts[0];
    part.type = isShortHue ? ColorType(int(ColorType::HueOnly) + components - 1) : kind.type;
    for (int i = 0; i < components; ++i)
        if (!readComponent(values->part(i + 1), part.components[std::size_t(i)]))
            return false;
    hasOpacity = count > components;
    return !hasOpacity || readComponent(values->part(components + 1), color.opacity);
}

bool readName(ExprObject const* expression, TypedColor& color)
{
    const std::string_view name = expression->text();
    if (name == "None" || name == "Automatic") {
        color.parts[0].type = name == "None" ? ColorType::None : ColorType::Automatic;
        return true;
    }
    const auto known = std::ranges::find(SystemColorNames, name);
    if (known == std::end(SystemColorNames))
        return false;
    color.parts[0].type = ColorType::System;
    color.systemName = InternTextNoCopy(*known);
    return true;
}

bool isSurfaceForm(ExprObject const* expression)
{
    return expression->isCallOf(Symbol::Glow) || expression->isCallOf(Symbol::Specularity) ||
           expression->isCallOf("SurfaceColor") || expression->isCallOf(Symbol::Directive) ||
           expression->isList();
}

ColorPart rgbPart(TypedColor const& color)
{
    const RGBColor rgb = TypedColorToRGBColor(color);
    return {ColorType::RGB, {rgb.red, rgb.green, rgb.blue, 0}};
}

void setSurfacePart(TypedColor& surface, SurfacePart which, ColorPart const& part)
{
    surface.parts[std::size_t(which)] = part;
    surface.givenParts |= std::uint8_t(1u << int(which));
    surface.isSurface = true;
}

constexpr ColorPart Black = {ColorType::RGB, {}};

// A colour as the argument of Glow or Specularity; a number is a grey.
bool readSurfaceArgument(ExprObject const* argument, ColorPart& part)
{
    if (argument->isNumber()) {
        if (!argument->fitsMachineNumber())
            return false;
        const auto level = std::uint16_t(std::clamp(argument->realValue(), 0.0, 1.0) * FullComponent);
        part = {ColorType::RGB, {level, level, level, 0}};
        return true;
    }
    TypedColor color;
    if (!ReadTypedColor(argument, color))
        return false;
    part = rgbPart(color);
    return true;
}

constexpr double DefaultSpecularExponent = 1.5;

bool readSpecularity(ExprObject const* directive, TypedColor& color)
{
    ColorPart part = Black;
    if (directive->length() == 0) {
        setSurfacePart(color, SurfacePart::Specular, part);
        return true;
    }
    double exponent = DefaultSpecularExponent;
    if (directive->length() > 1) {
        if (!directive->part(2)->fitsMachineNumber())
            return false;
        exponent = directive->partReal(2);
    }
    if (!readSurfaceArgument(directive->part(1), part))
        return false;
    setSurfacePart(color, SurfacePart::Specular, part);
    color.specularExponent = exponent;
    return true;
}

bool readGlow(ExprObject const* directive, TypedColor& color)
{
    ColorPart part = Black;
    if (directive->length() > 0 && !readSurfaceArgument(directive->part(1), part))
        return false;
    setSurfacePart(color, SurfacePart::Glow, part);
    return true;
}

// SurfaceColor[diffuse, specular, exponent]
bool readSurfaceCall(ExprObject const* call, TypedColor& color)
{
    if (call->length() < 1 || call->length() > 3)
        return false;
    ColorPart diffuse, specular;
    if (!readSurfaceArgument(call->part(1), diffuse))
        return false;
    setSurfacePart(color, SurfacePart::Diffuse, diffuse);
    if (call->length() == 1)
        return true;
    if (!readSurfaceArgument(call->part(2), specular))
        return false;
    setSurfacePart(color, SurfacePart::Specular, specular);
    color.specularExponent = DefaultSpecularExponent;
    if (call->length() == 3 && call->part(3)->fitsMachineNumber())
        color.specularExponent = call->partReal(3);
    return true;
}

}

TypedColor::TypedColor(RGBColor const& color, std::uint16_t opacity) : opacity(opacity)
{
    parts[0] = {ColorType::RGB, {color.red, color.green, color.blue, 0}};
}

bool ReadTypedColor(ExprObject const* expression, TypedColor& color, SurfaceForms surfaceForms,
                    bool* hasOpacity)
{
    color = TypedColor();
    bool opacityGiven = false;
    bool isColor = false;
    if (expression->isSymbolOrString()) {
        isColor = readName(expression, color);
    } else if (surfaceForms == SurfaceForms::Allowed && isSurfaceForm(expression)) {
        isColor = ReadSurfaceColor(expression, color, false);
        opacityGiven = color.opacity != OpaqueColor;
    } else {
        for (ColorHead const& kind : ColorHeads)
            if (expression->isCallOf(kind.head))
                isColor = readComponents(expression, kind, color, opacityGiven);
    }
    if (!isColor)
        color = TypedColor();
    if (hasOpacity)
        *hasOpacity = isColor && opacityGiven;
    return isColor;
}

bool ReadSurfaceColorItem(ExprObject const* expression, TypedColor& color, bool replaceWhole)
{
    if (expression->isCallOf(Symbol::Specularity))
        return readSpecularity(expression, color);
    if (expression->isCallOf(Symbol::Glow))
        return readGlow(expression, color);
    if (expression->isCallOf("SurfaceColor"))
        return readSurfaceCall(expression, color);
    if (expression->isCallOf(Symbol::Opacity, 1)) {
        const double opacity = expression->partReal(1);
        if (!expression->part(1)->isNumber() || !(opacity >= 0 && opacity <= 1))
            return false;
        color.opacity = componentOf(opacity);
        return true;
    }
    TypedColor read;
    bool hasOpacity = false;
    if (!ReadTypedColor(expression, read, SurfaceForms::Allowed, &hasOpacity))
        return false;
    const std::uint16_t opacity = hasOpacity ? read.opacity : color.opacity;
    if (read.isSurface || replaceWhole)
        color = read;
    else
        setSurfacePart(color, SurfacePart::Diffuse, rgbPart(read));
    color.opacity = opacity;
    return true;
}

bool ReadSurfaceColor(ExprObject const* expression, TypedColor& color, bool replaceWhole)
{
    if (!expression->isList() && !expression->isCallOf(Symbol::Directive)) {
        if (!isSurfaceForm(expression) && ReadTypedColor(expression, color))
            return true;
        color = TypedColor();
        if (!ReadSurfaceColorItem(expression, color, replaceWhole))
            return false;
        color.isSurface = true;
        return true;
    }
    if (expression->length() == 1 && expression->part(1)->isList())
        expression = expression->part(1);
    color = TypedColor();
    for (int i = 1; i <= expression->length(); ++i)
        ReadSurfaceColorItem(expression->part(i), color, replaceWhole);
    color.isSurface = expression->length() > 0;
    return true;
}

namespace {

ExprRef componentExpr(std::uint16_t component)
{
    const double value = component / FullComponent;
    return value == 0 || value == 1 ? MakeIntegerExpr(int(value)) : MakeRealExpr(value);
}

ExprRef plainColorExpr(ColorPart const& part, std::uint16_t opacity)
{
    int count = 3;
    Symbol head = Symbol::RGBColor;
    switch (part.type) {
    case ColorType::HueOnly:
    case ColorType::HueSaturation:
    case ColorType::Hue:
        count = int(part.type) - int(ColorType::HueOnly) + 1;
        head = Symbol::Hue;
        break;
    case ColorType::CMYK:
        count = 4;
        head = Symbol::CMYKColor;
        break;
    case ColorType::Gray:
        count = 1;
        head = Symbol::GrayLevel;
        break;
    default:
        break;
    }
    std::vector<ExprRef> arguments;
    for (int i = 0; i < count; ++i)
        arguments.push_back(componentExpr(part.components[std::size_t(i)]));
    if (opacity != OpaqueColor) {
        // A hue needs all its components before an opacity.
        while (head == Symbol::Hue && arguments.size() < 3)
            arguments.push_back(MakeIntegerExpr(1));
        arguments.push_back(componentExpr(opacity));
    }
    return MakeFunctionExpr(head, std::span(arguments));
}

ExprRef surfaceExpr(TypedColor const& color)
{
    std::vector<ExprRef> directives;
    const auto isGiven = [&](SurfacePart part) { return color.givenParts >> int(part) & 1; };
    if (isGiven(SurfacePart::Diffuse))
        directives.push_back(plainColorExpr(color.parts[0], OpaqueColor));
    if (isGiven(SurfacePart::Glow))
        directives.push_back(MakeFunctionExpr(Symbol::Glow, plainColorExpr(color.parts[1], OpaqueColor)));
    if (isGiven(SurfacePart::Specular))
        directives.push_back(MakeFunctionExpr(Symbol::Specularity,
                                              plainColorExpr(color.parts[2], OpaqueColor),
                                              MakeRealExpr(color.specularExponent)));
    if (color.opacity != OpaqueColor)
        directives.push_back(MakeFunctionExpr(Symbol::Opacity, componentExpr(color.opacity)));
    return MakeFunctionExpr(Symbol::Directive, std::span(directives));
}

}

ExprRef TypedColorToExpr(TypedColor const& color)
{
    if (color.isSurface)
        return surfaceExpr(color);
    switch (color.type()) {
    case ColorType::None:
        return Symbol::None;
    case ColorType::Automatic:
        return Symbol::Automatic;
    case ColorType::System:
        return MakeStringExpr(color.systemName ? color.systemName : "");
    default:
        return plainColorExpr(color.parts[0], color.opacity);
    }
}

namespace {

RGBColor hueToRGB(double hue, double saturation, double brightness)
{
    const double sector = (hue >= 1 ? 0 : hue) * 6;
    const int whole = int(sector);
    const double rest = sector - whole;
    const double low = brightness * (1 - saturation);
    const double falling = brightness * (1 - saturation * rest);
    const double rising = brightness * (1 - saturation * (1 - rest));
    const double levels[6][3] = {{brightness, rising, low}, {falling, brightness, low},
                                 {low, brightness, rising}, {low, falling, brightness},
                                 {rising, low, brightness}, {brightness, low, falling}};
    double const(&level)[3] = levels[whole];
    return {componentOf(level[0]), componentOf(level[1]), componentOf(level[2])};
}

}

RGBColor TypedColorToRGBColor(TypedColor const& color, SurfacePart which)
{
    ColorPart const& part = color.parts[std::size_t(which)];
    std::array<std::uint16_t, 4> const& own = part.components;
    const auto level = [&own](int i) { return own[std::size_t(i)] / FullComponent; };
    const auto inverse = [&own](std::size_t i) {
        return std::uint16_t(std::max(0, 65535 - own[i] - own[3]));
    };
    switch (part.type) {
    case ColorType::HueOnly:
        return hueToRGB(level(0), 1, 1);
    case ColorType::HueSaturation:
        return hueToRGB(level(0), level(1), 1);
    case ColorType::Hue:
        return hueToRGB(level(0), level(1), level(2));
    case ColorType::CMYK:
        return {inverse(0), inverse(1), inverse(2)};
    case ColorType::Gray:
        return {own[0], own[0], own[0]};
    case ColorType::System:
        return systemColor(color.systemName);
    default:
        return {own[0], own[1], own[2]};
    }
}

RGBColor TypedColorBlendToRGBColor(TypedColor const& color, RGBColor const& background)
{
    return TypedColorBlendToRGBColor(color, background, color.opacity / FullComponent);
}

RGBColor TypedColorBlendToRGBColor(TypedColor const& color, RGBColor const& background, double opacity)
{
    const RGBColor front = TypedColorToRGBColor(color);
    const double o = std::clamp(opacity, 0.0, 1.0);
    const auto blend = [o](int f, int b) { return std::uint16_t(f * o + b * (1 - o) + 0.5); };
    return {blend(front.red, background.red), blend(front.green, background.green),
            blend(front.blue, background.blue)};
}

void SetSystemColorFunction(SystemColorFunction function)
{
    systemColor = function ? function : white;
}
