#include "Graphics/DirectiveReader.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/Links/ArgumentCounts.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <array>
#include <optional>

namespace {

// Where a directive stands says which options it sets.
enum class Part : std::uint8_t
{
    Graphics,
    Edge,
    FrontFace,
    BackFace
};

using Option = CommandOrOption;
constexpr Option Refused = Option(-1);

struct DirectiveKind
{
    std::string_view name;
    std::array<Option, 4> options; // by place; None for one that sets several, or none of its own
    int fewest, most;              // arguments; 0 is any number

    Option optionAt(Part place) const { return options[std::size_t(place)]; }
};

constexpr std::array<Option, 4> Everywhere = {};
constexpr std::array<Option, 4> OnlyAround = {Option::None, Refused, Refused, Refused};
constexpr std::array<Option, 4> Colors = {Option::GraphicsColor, Option::EdgeColor, Option::FrontFaceColor,
                                          Option::BackFaceColor};
constexpr std::array<Option, 4> Opacities = {Option::Opacity, Option::EdgeOpacity, Option::FrontFaceOpacity,
                                             Option::BackFaceOpacity};
constexpr std::array<Option, 4> Glows = {Option::FrontFaceGlowColor, Refused, Option::FrontFaceGlowColor,
                                         Option::BackFaceGlowColor};
constexpr std::array<Option, 4> Speculars = {Option::FrontFaceSpecularColor, Refused,
                                             Option::FrontFaceSpecularColor, Option::BackFaceSpecularColor};
constexpr std::array<Option, 4> Widths = {Option::Thickness, Option::EdgeThickness, Refused, Refused};
constexpr std::array<Option, 4> Dashes = {Option::Dashing, Option::EdgeDashing, Refused, Refused};
constexpr std::array<Option, 4> Sizes = {Option::PointSize, Refused, Refused, Refused};

constexpr DirectiveKind Kinds[] = {
    {"AbsoluteDashing", Dashes, 1, 1},
    {"AbsolutePointSize", Sizes, 1, 1},
    {"AbsoluteThickness", Widths, 1, 1},
    {"Arrowheads", {Option::Arrowheads, Refused, Refused, Refused}, 1, 1},
    {"CMYKColor", Colors, 4, 5},
    {"Dashing", Dashes, 1, 1},
    {"Directive", Everywhere, 0, 0},
    {"EdgeForm", OnlyAround, 0, 0},
    {"FaceForm", OnlyAround, 0, 2},
    {"Glow", Glows, 0, 1},
    {"GrayLevel", Colors, 1, 2},
    {"Hue", Colors, 1, 4},
    {"Opacity", Opacities, 1, 1},
    {"PointSize", Sizes, 1, 1},
    {"RGBColor", Colors, 3, 4},
    {"Rule", Everywhere, 2, 2},
    {"RuleDelayed", Everywhere, 2, 2},
    {"Specularity", Speculars, 0, 2},
    {"SurfaceColor", {Option::GraphicsColor, Refused, Option::FrontFaceColor, Option::BackFaceColor}, 0, 3},
    {"Thickness", Widths, 1, 1},
};
static_assert(std::ranges::is_sorted(Kinds, {}, &DirectiveKind::name));

DirectiveKind const* findKind(std::string_view name)
{
    auto const* const found = std::ranges::lower_bound(Kinds, name, {}, &DirectiveKind::name);
    return found != std::end(Kinds) && found->name == name ? found : nullptr;
}

DirectiveKind const* kindOf(ExprObject const* expression)
{
    char const* const name = expression->isAtom() ? nullptr : expression->head()->text();
    return name ? findKind(name) : nullptr;
}

bool isBlack(ExprObject const* color)
{
    const auto isZero = [color](int part) {
        return color->part(part)->isNumber() && color->partReal(part) == 0;
    };
    if (color->isCallOf(Symbol::GrayLevel, 1))
        return isZero(1);
    if (color->isCallOf("Hue", 3))
        return isZero(3);
    if (color->isCallOf(Symbol::RGBColor, 3))
        return isZero(1) && isZero(2) && isZero(3);
    const double black = color->isCallOf("CMYKColor", 4) ? color->partReal(4) : -3;
    return color->isCallOf("CMYKColor", 4) && color->partReal(1) + black >= 1 &&
           color->partReal(2) + black >= 1 && color->partReal(3) + black >= 1;
}

ExprRef black()
{
    return MakeFunctionExpr(Symbol::GrayLevel, MakeIntegerExpr(0));
}

constexpr double UsualExponent = 1.5;

template <class Change>
ExprRef changedElements(ExprObject const* list, Change const& change)
{
    std::vector<ExprRef> elements = ArgumentsOf(list);
    std::ranges::transform(elements, elements.begin(), change);
    return MakeListExpr(std::span<ExprRef const>(elements));
}

// A colour with everything that it may say besides; null for what it does not say.
struct ColorParts
{
    ExprRef color{}, opacity{}, specular{}, exponent{}, glow{};
};

// The values of a colour stand in it, in a list in it, or in a list with the exact values beside.
struct ColorValues
{
    explicit ColorValues(ExprObject const* color) : values(color)
    {
        if (color->length() != 1)
            return;
        ExprObject const* const only = color->part(1);
        const bool isCached = only->isCallOf(Symbol::NCache, 2);
        ExprObject const* const list = isCached ? only->part(2) : only;
        if (list->isList())
            values = list;
    }
    int count() const { return values->length(); }
    ExprRef value(int i) const { return values->part(i); }

    ExprObject const* values;
};

ColorParts splitColor(ExprObject const* color);

ColorParts splitSurface(ExprObject const* surface)
{
    const auto part = [surface](int i) { return surface->length() >= i ? surface->part(i) : nullptr; };
    ColorParts parts = part(1) ? splitColor(part(1)) : ColorParts();
    if (!part(1))
        parts.color = MakeFunctionExpr(Symbol::GrayLevel, MakeRealExpr(1));
    parts.specular = black();
    parts.exponent = MakeRealExpr(UsualExponent);
    parts.glow = black();
    if (ExprObject const* const specular = part(2)) {
        const bool hasExponent = specular->isList() && specular->length() >= 2;
        parts.specular = splitColor(hasExponent ? specular->part(1) : specular).color;
        if (hasExponent)
            parts.exponent = specular->part(2);
    }
    if (ExprObject const* const last = part(3))
        (last->isNumber() ? parts.exponent : parts.glow) =
            last->isNumber() ? ExprRef(last) : splitColor(last).color;
    return parts;
}

ColorParts splitColor(ExprObject const* color)
{
    if (color->isCallOf("SurfaceColor"))
        return splitSurface(color);
    DirectiveKind const* const kind = kindOf(color);
    if (!kind || kind->options != Colors)
        return {color};
    // The last value that a colour may have is its opacity.
    const ColorValues values(color);
    const bool hasOpacity = values.count() == kind->most;
    std::vector<ExprRef> components;
    for (int i = 1; i <= values.count() - hasOpacity; ++i)
        components.push_back(values.value(i));
    return {MakeFunctionExpr(color->head(), std::span(components)),
            hasOpacity ? values.value(kind->most) : nullptr};
}

class DirectiveReader
{
public:
    explicit DirectiveReader(CellStyle*& style) : style(style) {}

    bool apply(ExprObject const* directive, Part place);

private:
    bool hasRightCount(DirectiveKind const& kind, ExprObject const* directive) const;
    bool applyAll(ExprObject const* directives, Part place);
    bool applyEdges(ExprObject const* form);
    bool applyFace(ExprObject const* face, Part place);
    void addColor(ExprObject const* directive, Part place);
    void addSpecularity(ExprObject const* directive, Part place);
    void addSimple(ExprObject const* directive, Option option, Part place);

    void add(Option option, ExprRef value) { rules.push_back({option, false, std::move(value)}); }
    // Outside of a form a directive is for both sides of faces.
    void addToFaces(Part place, Option front, Option back, ExprRef const& value)
    {
        if (place != Part::BackFace)
            add(front, value);
        if (place != Part::FrontFace)
            add(back, value);
    }

    CellStyle*& style;
    std::vector<OptionRule> rules;
    int depth = 0; // of directives within directives
};

bool DirectiveReader::hasRightCount(DirectiveKind const& kind, ExprObject const* directive) const
{
    const int count = kind.options == Colors ? ColorValues(directive).count() : directive->length();
    const std::string name(kind.name);
    return CheckArgumentCount(count, name.c_str(), kind.fewest, kind.most);
}

bool DirectiveReader::apply(ExprObject const* directive, Part place)
{
    DirectiveKind const* const kind = kindOf(directive);
    if (!kind) {
        ReportAboutExpression(TextResource::GENotDirective,
                              directive->isAtom() ? directive : directive->head());
        return false;
    }
    const Option option = kind->optionAt(place);
    if (!hasRightCount(*kind, directive))
        return false;
    if (option == Refused) {
        ReportAboutExpression(TextResource::GEDirectiveBadContext, directive->head());
        return false;
    }
    if (kind->name == "Directive") {
        const bool isOneList = directive->length() == 1 && directive->part(1)->isList();
        return applyAll(isOneList ? directive->part(1) : directive, place);
    }
    if (kind->name == "EdgeForm")
        return applyEdges(directive);
    if (kind->name == "FaceForm") {
        ExprObject const* const none = BuiltinSymbol(Symbol::None);
        ExprObject const* const front = directive->length() > 0 ? directive->part(1) : none;
        const bool isFrontRight = applyFace(front, Part::FrontFace);
        return applyFace(directive->length() == 2 ? directive->part(2) : front, Part::BackFace) &&
               isFrontRight;
    }
    if (directive->isRule()) {
        style = StyleWithRule(style, directive, nullptr);
        return true;
    }

    rules.clear();
    if (kind->options == Colors || kind->name == "SurfaceColor")
        addColor(directive, place);
    else if (kind->name == "Specularity")
        addSpecularity(directive, place);
    else
        addSimple(directive, option, place);
    style = AddToCellStyle(style, rules);
    return true;
}

// One that is wrong does not stop the others.
bool DirectiveReader::applyAll(ExprObject const* directives, Part place)
{
    constexpr int mostDepth = 64;
    if (++depth > mostDepth)
        return false;
    bool areRight = true;
    for (int i = 1; i <= directives->length(); ++i)
        areRight &= apply(directives->part(i), place);
    --depth;
    return areRight;
}

bool DirectiveReader::applyEdges(ExprObject const* form)
{
    ExprObject const* const content = form->length() == 1 ? form->part(1) : nullptr;
    const bool isOff =
        !content || content == BuiltinSymbol(Symbol::None) || (content->isList() && content->length() == 0);
    bool isRight = true;
    if (form->length() > 1) {
        ReportAboutExpression(TextResource::GEEdgeFormBadArgument, form);
        isRight = false;
    } else if (!isOff) {
        isRight = applyAll(content->isList() ? content : form, Part::Edge);
    }
    style = SetCellStyleBool(style, StyleOption::DrawEdges, !isOff);
    return isRight;
}

bool DirectiveReader::applyFace(ExprObject const* face, Part place)
{
    if (face->isCallOf("FaceForm", 1))
        face = face->part(1);
    const bool isForm = face->isCallOf("FaceForm"), isList = face->isList() || isForm;
    const bool isOff = face == BuiltinSymbol(Symbol::None) || (isForm && face->length() == 0);
    if (isList && !isOff && face->length() == 0)
        return true;
    const auto draws = place == Part::FrontFace ? StyleOption::DrawFrontFaces : StyleOption::DrawBackFaces;
    style = SetCellStyleBool(style, draws, !isOff);
    if (isOff)
        return true;
    return isList ? applyAll(face, place) : apply(face, place);
}

void DirectiveReader::addColor(ExprObject const* directive, Part place)
{
    const ColorParts parts = splitColor(directive);
    add(Colors[std::size_t(place)], parts.color);
    if (parts.opacity)
        add(Opacities[std::size_t(place)], parts.opacity);
    if (parts.specular)
        addToFaces(place, Option::FrontFaceSpecularColor, Option::BackFaceSpecularColor, parts.specular);
    if (parts.exponent)
        addToFaces(place, Option::FrontFaceSpecularExponent, Option::BackFaceSpecularExponent,
                   parts.exponent);
    if (parts.glow)
        addToFaces(place, Option::FrontFaceGlowColor, Option::BackFaceGlowColor, parts.glow);
    if (place != Part::Graphics)
        return;
    for (const Option option : {Option::FontColor, Option::FrontFaceColor, Option::BackFaceColor})
        add(option, parts.color);
    for (const Option option : {Option::FontOpacity, Option::FrontFaceOpacity, Option::BackFaceOpacity})
        if (parts.opacity)
            add(option, parts.opacity);
}

void DirectiveReader::addSpecularity(ExprObject const* directive, Part place)
{
    ExprObject const* const given = directive->length() > 0 ? directive->part(1) : nullptr;
    const ExprRef color = !given              ? black()
                          : given->isNumber() ? MakeFunctionExpr(Symbol::GrayLevel, given)
                                              : ExprRef(given);
    addToFaces(place, Option::FrontFaceSpecularColor, Option::BackFaceSpecularColor, color);
    if (directive->length() == 2)
        addToFaces(place, Option::FrontFaceSpecularExponent, Option::BackFaceSpecularExponent,
                   directive->part(2));
}

void DirectiveReader::addSimple(ExprObject const* directive, Option option, Part place)
{
    ExprRef value = directive->length() > 0 ? ExprRef(directive->part(1)) : black();
    const auto absolute = [](ExprRef const& length) { return MakeFunctionExpr(Symbol::Absolute, length); };
    if (directive->isCallOf("AbsoluteDashing"))
        value = value->isList()     ? changedElements(value.get(), absolute)
                : value->isSymbol() ? value
                                    : absolute(value);
    else if (directive->isCallOf(Symbol::AbsoluteThickness) || directive->isCallOf(Symbol::AbsolutePointSize))
        value = absolute(value);
    add(option, value);
    if (place != Part::Graphics)
        return;
    if (option == Option::Opacity)
        for (const Option other : {Option::FontOpacity, Option::FrontFaceOpacity, Option::BackFaceOpacity})
            add(other, value);
    if (option == Option::FrontFaceGlowColor)
        add(Option::BackFaceGlowColor, value);
}

class ErrorCollector final : private ErrorReceiver
{
public:
    explicit ErrorCollector(ErrorList& errors) : errors(errors), scope(this) {}

private:
    void receiveError(ErrorMessage const& message) override { errors.push_back(message); }

    ErrorList& errors;
    ErrorScope scope;
};

}

bool IsDirectiveHead(std::string_view name)
{
    return findKind(name) != nullptr;
}

bool ReadDirective(ExprObject const* directive, CellStyle*& style, ErrorList& errors)
{
    if (!kindOf(directive))
        return false;
    const std::size_t before = errors.size();
    const ErrorCollector collector(errors);
    CellStyle* changed = style;
    if (!DirectiveReader(changed).apply(directive, Part::Graphics) || errors.size() > before)
        return false;
    style = changed;
    return true;
}

ExprRef DirectiveOfOption(CommandOrOption option, ExprObject const* value, ExprObject const* exponent)
{
    const auto has = [option](std::array<Option, 4> const& options) {
        return std::ranges::find(options, option) != options.end();
    };
    const bool isAbsolute = value->isCallOf(Symbol::Absolute, 1), isScaled = value->isCallOf("Scaled", 1);
    const ExprRef amount = isAbsolute || isScaled ? value->part(1) : value;
    if (option == Option::Arrowheads)
        return MakeFunctionExpr("Arrowheads", value);
    if (has(Colors))
        return value;
    if (has(Opacities))
        return MakeFunctionExpr(Symbol::Opacity, value);
    if (has(Widths))
        return MakeFunctionExpr(isAbsolute ? Symbol::AbsoluteThickness : Symbol::Thickness, amount);
    if (has(Sizes))
        return MakeFunctionExpr(isAbsolute ? Symbol::AbsolutePointSize : Symbol::PointSize, amount);
    if (has(Dashes)) {
        // Lengths of one kind are said without it.
        const auto areAll = [value](char const* head) {
            for (int i = 1; i <= value->length(); ++i)
                if (!value->part(i)->isCallOf(head, 1))
                    return false;
            return value->isList() && value->length() > 0;
        };
        const auto bare = [](ExprRef const& length) { return ExprRef(length->part(1)); };
        if (areAll("Absolute"))
            return MakeFunctionExpr("AbsoluteDashing", changedElements(value, bare));
        if (areAll("Scaled"))
            return MakeFunctionExpr("Dashing", changedElements(value, bare));
        return isAbsolute ? MakeFunctionExpr("AbsoluteDashing", amount) : MakeFunctionExpr("Dashing", value);
    }
    if (has(Glows))
        return isBlack(value) ? MakeFunctionExpr(Symbol::Glow) : MakeFunctionExpr(Symbol::Glow, value);
    if (!has(Speculars))
        return nullptr;
    if (isBlack(value))
        return MakeFunctionExpr(Symbol::Specularity);
    if (!exponent)
        return MakeFunctionExpr(Symbol::Specularity, value, MakeSymbolExpr("\\:2026"));
    if (exponent->isNumber() && exponent->realValue() == UsualExponent)
        return MakeFunctionExpr(Symbol::Specularity,
                                value->isCallOf(Symbol::GrayLevel, 1) ? value->part(1) : value);
    return MakeFunctionExpr(Symbol::Specularity, value, exponent);
}
