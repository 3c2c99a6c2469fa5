#include "Boxes/Writing/GraphicsDirectives.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"
#include "Options/Values/OptionReports.h"

#include <array>
#include <span>

namespace {

using enum CellStyleCommand;

constexpr CellStyleCommand PlainOptions[] = {GraphicsColor, PointSize, Thickness,
                                             Opacity,       Dashing,   Arrowheads};
constexpr CellStyleCommand EdgeOptions[] = {EdgeColor, EdgeOpacity, EdgeThickness, EdgeDashing};
constexpr CellStyleCommand SwitchOptions[] = {DrawEdges, DrawFrontFaces, DrawBackFaces};

struct FaceOptions
{
    CellStyleCommand draw, color, opacity, glow, specularColor, specularExponent;
};
constexpr FaceOptions Front = {DrawFrontFaces,     FrontFaceColor,         FrontFaceOpacity,
                               FrontFaceGlowColor, FrontFaceSpecularColor, FrontFaceSpecularExponent};
constexpr FaceOptions Back = {DrawBackFaces,     BackFaceColor,         BackFaceOpacity,
                              BackFaceGlowColor, BackFaceSpecularColor, BackFaceSpecularExponent};

template <class Function>
void forEachDirective(Function function)
{
    const auto each = [&](std::span<CellStyleCommand const> options) {
        for (const CellStyleCommand option : options)
            function(option);
    };
    each(PlainOptions);
    each(EdgeOptions);
    each(SwitchOptions);
    for (FaceOptions const& face : {Front, Back})
        each(std::array{face.color, face.opacity, face.glow, face.specularColor, face.specularExponent});
}

template <class Function>
void forEachDrawingOption(Function function)
{
    forEachDirective(function);
    for (const CellStyleCommand option : {GraphicsHighlightColor, Antialiasing, Lighting})
        function(option);
}

class DirectiveWriter
{
public:
    explicit DirectiveWriter(sCellStyle const* style) : style(style) {}

    std::vector<ExprRef> write(BoxContext context);

private:
    using Directives = std::vector<ExprRef>;

    bool sets(CellStyleCommand option) const { return CellStyleSetsOption(style, option); }
    ExprObject const* value(CellStyleCommand option) const { return OptionValueRead(style, option)->value(); }
    bool areAlike(CellStyleCommand a, CellStyleCommand b) const { return value(a) == value(b); }
    bool isOff(CellStyleCommand option) const { return sets(option) && !GetCellStyleBool(style, option); }
    // A colour of light is the same for both sides unless one says otherwise.
    bool isGlowShared() const
    {
        return (sets(Front.glow) || sets(Back.glow)) && areAlike(Front.glow, Back.glow);
    }
    bool isSpecular(FaceOptions const& face) const
    {
        return sets(face.specularColor) || sets(face.specularExponent);
    }
    bool isSpecularShared() const
    {
        return (isSpecular(Front) || isSpecular(Back)) && areAlike(Front.specularColor, Back.specularColor) &&
               areAlike(Front.specularExponent, Back.specularExponent);
    }

    void add(Directives& directives, CellStyleCommand option, ExprObject const* exponent = nullptr) const
    {
        if (ExprRef directive =
                GetDirectiveFormOfOption(PlaceOfStyleOption(option).command, value(option), exponent))
            directives.push_back(std::move(directive));
    }
    void addEdges(Directives& directives) const;
    void addFaces(Directives& directives, BoxContext context) const;
    Directives face(FaceOptions const& options) const;
    // One stands for itself.
    static ExprRef group(Directives directives)
    {
        return directives.size() == 1 ? directives.front() : MakeListExpr(std::span(directives));
    }

    sCellStyle const* const style;
};

std::vector<ExprRef> DirectiveWriter::write(BoxContext context)
{
    Directives directives;
    for (const CellStyleCommand option : PlainOptions)
        if (sets(option))
            add(directives, option);
    addEdges(directives);
    if (isGlowShared())
        add(directives, Front.glow);
    if (isSpecularShared())
        add(directives, Front.specularColor, value(Front.specularExponent));
    addFaces(directives, context);
    return directives;
}

void DirectiveWriter::addEdges(Directives& directives) const
{
    Directives edges;
    for (const CellStyleCommand option : EdgeOptions)
        if (sets(option))
            add(edges, option);
    if (isOff(DrawEdges))
        directives.push_back(MakeFunctionExpr("EdgeForm", Symbol::None));
    else if (!edges.empty() && GetCellStyleBool(style, DrawEdges))
        directives.push_back(MakeFunctionExpr("EdgeForm", group(std::move(edges))));
}

void DirectiveWriter::addFaces(Directives& directives, BoxContext context) const
{
    const Directives front = face(Front);
    const Directives back = context == BoxContext::Graphics3D ? face(Back) : front;
    if (front.empty() && back.empty())
        return;
    if (front == back)
        directives.push_back(MakeFunctionExpr("FaceForm", group(front)));
    else
        directives.push_back(MakeFunctionExpr("FaceForm", group(front), group(back)));
}

std::vector<ExprRef> DirectiveWriter::face(FaceOptions const& options) const
{
    if (isOff(options.draw))
        return {Symbol::None};
    Directives directives;
    if (sets(options.color) && !areAlike(options.color, GraphicsColor))
        add(directives, options.color);
    if (sets(options.opacity) && !areAlike(options.opacity, Opacity))
        add(directives, options.opacity);
    if (sets(options.glow) && !isGlowShared())
        add(directives, options.glow);
    if (isSpecular(options) && !isSpecularShared())
        add(directives, options.specularColor, value(options.specularExponent));
    return directives;
}

}

std::vector<ExprRef> GraphicsDirectives(sCellStyle const* style, BoxContext context)
{
    return DirectiveWriter(style).write(context);
}

sCellStyle* StyleWithoutGraphicsDirectives(sCellStyle* style)
{
    // Directives colour the text as well.
    const auto clearAlike = [&style](CellStyleCommand option, NMenuCommand fontOption) {
        FullFormPlusCache const* const ofFont = CellStyleOptionValue(style, fontOption);
        if (CellStyleSetsOption(style, option) && ofFont &&
            ofFont->value() == OptionValueRead(style, option)->value())
            style = SetCellStyleFlag(style, fontOption, false);
    };
    clearAlike(GraphicsColor, NMenuCommand::FontColor);
    clearAlike(Opacity, NMenuCommand::FontOpacity);

    forEachDirective([&style](CellStyleCommand option) { style = SetCellStyleFlag(style, option, false); });
    return style;
}

sCellStyle* OnlyGraphicsDirectives(sCellStyle* style)
{
    static sCellStyle* directives = nullptr;
    static const RegisterCachedStyleSlot registered(directives);
    if (!directives) {
        const auto add = [](CellStyleCommand option) {
            directives = SetCellStyleFlag(directives, option, true);
        };
        directives = CellStyleWithoutValues(GetBaseCellStyle());
        forEachDrawingOption(add);
    }
    return StyleReduction(directives, style);
}

sCellStyle* GraphicsDirectivesBetween(sCellStyle const* around, sCellStyle* style)
{
    sCellStyle* directives = CellStyleWithoutValues(style);
    forEachDrawingOption([&](CellStyleCommand option) {
        if (OptionValueRead(style, option)->value() == OptionValueRead(around, option)->value())
            return;
        directives = SetCellStyleFlag(directives, option, true);
        // They colour the text as well.
        if (option == GraphicsColor)
            directives = SetCellStyleFlag(directives, NMenuCommand::FontColor, true);
        if (option == Opacity)
            directives = SetCellStyleFlag(directives, NMenuCommand::FontOpacity, true);
    });
    return directives;
}
