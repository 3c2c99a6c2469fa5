#include "Boxes/Writing/GraphicsDirectives.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"
#include "Options/Values/OptionReports.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <span>

namespace {

using enum NMenuCommand;

constexpr NMenuCommand PlainOptions[] = {GraphicsColor, PointSize, Thickness, Opacity, Dashing, Arrowheads};
constexpr NMenuCommand EdgeOptions[] = {EdgeColor, EdgeOpacity, EdgeThickness, EdgeDashing};

struct FaceOptions
{
    NMenuCommand draw, color, opacity, glow, specularColor, specularExponent;

    std::array<NMenuCommand, 5> looks() const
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
    const auto each = [&](std::span<NMenuCommand const> options) {
        for (const NMenuCommand option : options)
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
    DirectiveWriter(sCellStyle* style, BoxContext context, BoxTypeNumber element)
        : style(style), rest(style), isInSpace(context == BoxContext::Graphics3D),
          kind(KindOfElement(element))
    {}

    StyleAsDirectives write();

private:
    using Directives = std::vector<ExprRef>;

    bool sets(NMenuCommand option) const { return CellStyleSetsOption(style, option); }
    bool isLeft(NMenuCommand option) const { return CellStyleSetsOption(rest, option); }
    ExprObject const* value(NMenuCommand option) const
    {
        return CellStyleOptionValue(style, option)->value();
    }
    bool areAlike(NMenuCommand a, NMenuCommand b) const { return value(a) == value(b); }
    bool isOn(NMenuCommand option) const { return sets(option) && value(option) == ExprRef(Symbol::True); }
    bool isOff(NMenuCommand option) const { return sets(option) && value(option) == ExprRef(Symbol::False); }
    // A directive sets several options at once. What the style leaves alone has to stay as it is, where that
    // can be seen.
    bool maySet(NMenuCommand option) const { return sets(option) || !IsDrawnWith(kind, option); }

    void said(NMenuCommand option) { rest = SetCellStyleFlag(rest, option, false); }
    void said(std::span<NMenuCommand const> options)
    {
        for (const NMenuCommand option : options)
            said(option);
    }
    static void add(Directives& directives, NMenuCommand option, ExprObject const* value,
                    ExprObject const* exponent = nullptr)
    {
        if (ExprRef directive = GetDirectiveFormOfOption(option, value, exponent))
            directives.push_back(std::move(directive));
    }
    void addPlain(NMenuCommand option, std::initializer_list<NMenuCommand> setAsWell);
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

    sCellStyle* const style;
    sCellStyle* rest;
    bool const isInSpace;
    ElementKind const kind;
    Directives directives;
};

StyleAsDirectives DirectiveWriter::write()
{
    for (const NMenuCommand option : PlainOptions) {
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

void DirectiveWriter::addPlain(NMenuCommand option, std::initializer_list<NMenuCommand> setAsWell)
{
    if (!sets(option) || !std::ranges::all_of(setAsWell, [this](NMenuCommand each) { return maySet(each); }))
        return;
    add(directives, option, value(option));
    said(option);
    for (const NMenuCommand other : setAsWell)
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
    for (const NMenuCommand option : EdgeOptions)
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
    for (const NMenuCommand option : {options.color, options.opacity, options.glow})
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

bool IsDrawnWith(ElementKind kind, NMenuCommand option)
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

StyleAsDirectives WriteAsDirectives(sCellStyle* style, BoxContext context, BoxTypeNumber element)
{
    return DirectiveWriter(style, context, element).write();
}

// Directives set several options at once: with one of them the others go along.
static sCellStyle* withWholeDirectives(sCellStyle* style)
{
    const auto sets = [&](NMenuCommand option) { return CellStyleSetsOption(style, option); };
    const auto include = [&](std::initializer_list<NMenuCommand> options) {
        for (const NMenuCommand option : options)
            style = SetCellStyleFlag(style, option, true);
    };
    const auto isOwn = [&](NMenuCommand option, NMenuCommand plain) {
        return sets(option) && !(sets(plain) && CellStyleOptionValue(style, option)->value() ==
                                                    CellStyleOptionValue(style, plain)->value());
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

sCellStyle* OnlyGraphicsDirectives(sCellStyle* style)
{
    static sCellStyle* directives = nullptr;
    static const RegisterCachedStyleSlot registered(directives);
    if (!directives) {
        const auto add = [](NMenuCommand option) { directives = SetCellStyleFlag(directives, option, true); };
        directives = CellStyleWithoutValues(GetBaseCellStyle());
        forEachDrawingOption(add);
    }
    return withWholeDirectives(StyleReduction(directives, style));
}

sCellStyle* GraphicsDirectivesBetween(sCellStyle const* around, sCellStyle* style)
{
    sCellStyle* directives = CellStyleWithoutValues(style);
    forEachDrawingOption([&](NMenuCommand option) {
        if (CellStyleOptionValue(style, option)->value() == CellStyleOptionValue(around, option)->value())
            return;
        directives = SetCellStyleFlag(directives, option, true);
    });
    return withWholeDirectives(directives);
}
