#include "Boxes/Writing/GraphicsDirectives.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/Values/OptionReports.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <span>

namespace {

using enum CommandOrOption;

constexpr CommandOrOption PlainOptions[] = {GraphicsColor, PointSize, Thickness,
                                            Opacity,       Dashing,   Arrowheads};
constexpr CommandOrOption EdgeOptions[] = {EdgeColor, EdgeOpacity, EdgeThickness, EdgeDashing};

struct FaceOptions
{
    CommandOrOption draw, color, opacity, glow, specularColor, specularExponent;

    std::array<CommandOrOption, 5> looks() const
    {
        return {color, opacity, glow, specularColor, specularExponent};
    }
};
constexpr FaceOptions Front = {DrawFrontFaces,     FrontFaceColor,         FrontFaceOpacity,
                               FrontFaceGlowColor, FrontFaceSpecularColor, FrontFaceSpecularExponent};
constexpr FaceOptions Back = {DrawBackFaces,     BackFaceColor,         BackFaceOpacity,
                              BackFaceGlowColor, BackFaceSpecularColor, BackFaceSpecularExponent};

template <class Function>
void forEachDrawingOption(Function function)
{
    const auto each = [&](std::span<CommandOrOption const> options) {
        for (const CommandOrOption option : options)
            function(option);
    };
    each(PlainOptions);
    each(EdgeOptions);
    each(std::array{DrawEdges, DrawFrontFaces, DrawBackFaces});
    each(Front.looks());
    each(Back.looks());
    each(std::array{GraphicsHighlightColor, Antialiasing, Lighting});
}

class DirectiveWriter
{
public:
    DirectiveWriter(CellStyle* style, BoxContext context, BoxTypeNumber element)
        : style(style), rest(style), isInSpace(context == BoxContext::Graphics3D),
          kind(KindOfElement(element))
    {}

    StyleAsDirectives write();

private:
    using Directives = std::vector<ExprRef>;

    bool sets(CommandOrOption option) const { return CellStyleSetsOption(style, option); }
    bool isLeft(CommandOrOption option) const { return CellStyleSetsOption(rest, option); }
    ExprObject const* value(CommandOrOption option) const
    {
        return CellStyleOptionValue(style, option)->written();
    }
    bool areAlike(CommandOrOption a, CommandOrOption b) const { return value(a) == value(b); }
    bool isOn(CommandOrOption option) const { return sets(option) && value(option) == ExprRef(Symbol::True); }
    bool isOff(CommandOrOption option) const
    {
        return sets(option) && value(option) == ExprRef(Symbol::False);
    }
    // A directive sets several options at once. What the style leaves alone has to stay as it is, where that
    // can be seen.
    bool maySet(CommandOrOption option) const { return sets(option) || !IsDrawnWith(kind, option); }

    void said(CommandOrOption option) { rest = MarkCellStyleOption(rest, option, false); }
    void said(std::span<CommandOrOption const> options)
    {
        for (const CommandOrOption option : options)
            said(option);
    }
    static void add(Directives& directives, CommandOrOption option, ExprObject const* value,
                    ExprObject const* exponent = nullptr)
    {
        if (ExprRef directive = GetDirectiveFormOfOption(option, value, exponent))
            directives.push_back(std::move(directive));
    }
    void addPlain(CommandOrOption option, std::initializer_list<CommandOrOption> setAsWell);
    void addEdges();
    void addLight();
    void addFaces();
    Directives face(FaceOptions const& options);
    // One stands for itself.
    static ExprRef group(Directives const& directives)
    {
        return directives.size() == 1 ? directives.front()
                                      : MakeListExpr(std::span<ExprRef const>(directives));
    }

    CellStyle* const style;
    CellStyle* rest;
    bool const isInSpace;
    ElementKind const kind;
    Directives directives;
};

StyleAsDirectives DirectiveWriter::write()
{
    for (const CommandOrOption option : PlainOptions) {
        if (option == GraphicsColor)
            addPlain(option, {FontColor, FrontFaceColor, BackFaceColor});
        else if (option == Opacity)
            addPlain(option, {FontOpacity, FrontFaceOpacity, BackFaceOpacity});
        else
            addPlain(option, {});
    }
    addEdges();
    addLight();
    addFaces();
    return {std::move(directives), rest};
}

void DirectiveWriter::addPlain(CommandOrOption option, std::initializer_list<CommandOrOption> setAsWell)
{
    if (!sets(option) ||
        !std::ranges::all_of(setAsWell, [this](CommandOrOption each) { return maySet(each); }))
        return;
    add(directives, option, value(option));
    said(option);
    for (const CommandOrOption other : setAsWell)
        if (areAlike(option, other))
            said(other);
}

void DirectiveWriter::addEdges()
{
    if (isOff(DrawEdges)) {
        directives.push_back(MakeFunctionExpr("EdgeForm", Symbol::None));
        said(DrawEdges);
        if (kind == ElementKind::Area)
            said(EdgeOptions); // nobody sees them
        return;
    }
    Directives edges;
    for (const CommandOrOption option : EdgeOptions)
        if (sets(option) && maySet(DrawEdges))
            add(edges, option, value(option));
    if (edges.empty())
        return;
    directives.push_back(MakeFunctionExpr("EdgeForm", group(edges)));
    said(EdgeOptions);
    said(DrawEdges);
}

// Directives for light are for both sides, unless one side says otherwise.
void DirectiveWriter::addLight()
{
    if (sets(Front.glow) && sets(Back.glow) && areAlike(Front.glow, Back.glow)) {
        add(directives, Front.glow, value(Front.glow));
        said(std::array{Front.glow, Back.glow});
    }
    if (sets(Front.specularColor) && sets(Back.specularColor) &&
        areAlike(Front.specularColor, Back.specularColor) &&
        areAlike(Front.specularExponent, Back.specularExponent)) {
        add(directives, Front.specularColor, value(Front.specularColor), value(Front.specularExponent));
        said(std::array{Front.specularColor, Back.specularColor, Front.specularExponent,
                        Back.specularExponent});
    }
}

void DirectiveWriter::addFaces()
{
    const Directives front = face(Front);
    const Directives back = isInSpace ? face(Back) : front;
    if (!isInSpace) {
        said(Back.draw);
        said(Back.looks());
    }
    if (front.empty() && back.empty())
        return;
    directives.push_back(front == back ? MakeFunctionExpr("FaceForm", group(front))
                                       : MakeFunctionExpr("FaceForm", group(front), group(back)));
}

std::vector<ExprRef> DirectiveWriter::face(FaceOptions const& options)
{
    if (isOff(options.draw)) {
        said(options.draw);
        if (kind == ElementKind::Area)
            said(options.looks()); // nobody sees them
        return {Symbol::None};
    }
    Directives face;
    if (!maySet(options.draw))
        return face;
    for (const CommandOrOption option : {options.color, options.opacity, options.glow})
        if (isLeft(option)) {
            add(face, option, value(option));
            said(option);
        }
    if (isLeft(options.specularColor)) {
        add(face, options.specularColor, value(options.specularColor), value(options.specularExponent));
        said(std::array{options.specularColor, options.specularExponent});
    }
    if (face.empty() && isOn(options.draw) && sets(options.color))
        add(face, options.color, value(options.color));
    if (!face.empty())
        said(options.draw);
    return face;
}

}

ElementKind KindOfElement(BoxTypeNumber element)
{
    using enum BoxTypeNumber;
    switch (element) {
    case LineBox:
    case CircleBox:
        return ElementKind::Line;
    case ArrowBox:
        return ElementKind::Arrow;
    case PointBox:
        return ElementKind::Point;
    case DiskBox:
    case PolygonBox:
    case RectangleBox:
        return ElementKind::Area;
    case InsetBox:
        return ElementKind::Text;
    default:
        return ElementKind::Other;
    }
}

bool IsDrawnWith(ElementKind kind, CommandOrOption option)
{
    const auto isOneOf = [option](auto const& options) {
        return std::ranges::find(options, option) != std::end(options);
    };
    switch (kind) {
    case ElementKind::Line:
        return isOneOf(std::array{GraphicsColor, Opacity, Thickness, Dashing});
    case ElementKind::Arrow:
        return isOneOf(std::array{GraphicsColor, Opacity, Thickness, Dashing, Arrowheads});
    case ElementKind::Point:
        return isOneOf(std::array{GraphicsColor, Opacity, PointSize});
    case ElementKind::Area:
        return isOneOf(std::array{DrawEdges, DrawFrontFaces}) || isOneOf(EdgeOptions) ||
               isOneOf(Front.looks());
    case ElementKind::Text:
    case ElementKind::Other:
        break;
    }
    return true;
}

StyleAsDirectives WriteAsDirectives(CellStyle* style, BoxContext context, BoxTypeNumber element)
{
    return DirectiveWriter(style, context, element).write();
}

// Directives set several options at once: with one of them the others go along.
static CellStyle* withWholeDirectives(CellStyle* style)
{
    const auto sets = [&](CommandOrOption option) { return CellStyleSetsOption(style, option); };
    const auto include = [&](std::initializer_list<CommandOrOption> options) {
        for (const CommandOrOption option : options)
            style = MarkCellStyleOption(style, option, true);
    };
    const auto isOwn = [&](CommandOrOption option, CommandOrOption plain) {
        return sets(option) && !(sets(plain) && CellStyleOptionValue(style, option)->written() ==
                                                    CellStyleOptionValue(style, plain)->written());
    };
    for (FaceOptions const& face : {Front, Back})
        if (isOwn(face.color, GraphicsColor) || isOwn(face.opacity, Opacity) || sets(face.glow) ||
            sets(face.specularColor))
            include({face.draw});
    if (std::ranges::any_of(EdgeOptions, sets))
        include({DrawEdges});
    if (sets(GraphicsColor))
        include({FontColor, FrontFaceColor, BackFaceColor});
    if (sets(Opacity))
        include({FontOpacity, FrontFaceOpacity, BackFaceOpacity});
    return style;
}

CellStyle* OnlyGraphicsDirectives(CellStyle* style)
{
    static CellStyle* directives = nullptr;
    static const CachedStyleSlot registered(directives);
    if (!directives) {
        const auto add = [](CommandOrOption option) {
            directives = MarkCellStyleOption(directives, option, true);
        };
        directives = CellStyleWithNothingSet(GetBaseCellStyle());
        forEachDrawingOption(add);
    }
    return withWholeDirectives(StyleReduction(directives, style));
}

CellStyle* GraphicsDirectivesBetween(CellStyle const* around, CellStyle* style)
{
    CellStyle* directives = CellStyleWithNothingSet(style);
    forEachDrawingOption([&](CommandOrOption option) {
        if (CellStyleOptionValue(style, option)->value() == CellStyleOptionValue(around, option)->value())
            return;
        directives = MarkCellStyleOption(directives, option, true);
    });
    return withWholeDirectives(directives);
}
