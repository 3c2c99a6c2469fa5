#include "QuorKernel/DisplayedHeads.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"

#include <algorithm>
#include <array>
#include <span>

namespace {

// What happens to the first argument on its way into the box; the others stay.
enum class Contents
{
    Same,    // it stays too
    Boxes,   // its boxes
    Dynamic, // evaluated by the front end, which asks for its boxes
    Cells,   // boxes in rows and columns
    Graphics2D,
    Graphics3D
};

struct DisplayedHead
{
    std::string_view head, box;
    Contents contents;
    bool isReadBack = true; // other boxes lose themselves when they are read
};

constexpr DisplayedHead displayedHeads[] = {
    {"Dynamic", "DynamicBox", Contents::Dynamic},
    {"Slider", "SliderBox", Contents::Same},
    {"Slider2D", "Slider2DBox", Contents::Same},
    {"Checkbox", "CheckboxBox", Contents::Same},
    {"RadioButton", "RadioButtonBox", Contents::Same},
    {"InputField", "InputFieldBox", Contents::Same},
    {"ProgressIndicator", "ProgressIndicatorBox", Contents::Same},
    {"Animator", "AnimatorBox", Contents::Same},
    {"Button", "ButtonBox", Contents::Boxes},
    {"Grid", "GridBox", Contents::Cells, false},
    {"Framed", "FrameBox", Contents::Boxes, false},
    {"Style", "StyleBox", Contents::Boxes, false},
    {"Graphics", "GraphicsBox", Contents::Graphics2D},
    {"Graphics3D", "Graphics3DBox", Contents::Graphics3D},
};

struct Primitive
{
    std::string_view head, box;
    std::string_view usual = {}; // what Sphere[] and the like stand for
};
constexpr Primitive primitives2D[] = {
    {"Point", "PointBox"},         {"Line", "LineBox"},     {"Arrow", "ArrowBox"},
    {"Polygon", "PolygonBox"},     {"Circle", "CircleBox"}, {"Disk", "DiskBox"},
    {"Rectangle", "RectangleBox"}, {"Raster", "RasterBox"}, {"Text", "InsetBox"},
};
constexpr Primitive primitives3D[] = {
    {"Point", "Point3DBox"},
    {"Line", "Line3DBox"},
    {"Polygon", "Polygon3DBox"},
    {"Sphere", "SphereBox", "{0, 0, 0}"},
    {"Cuboid", "CuboidBox", "{0, 0, 0}"},
    {"Cylinder", "CylinderBox", "{{0, 0, -1}, {0, 0, 1}}"},
    {"GraphicsComplex", "GraphicsComplex3DBox"},
    {"GraphicsGroup", "GraphicsGroup3DBox"},
    {"GeometricTransformation", "GeometricTransformation3DBox"},
    {"Text", "InsetBox"},
};

std::string_view headName(ExprObject const* expression)
{
    ExprObject const* const head = expression->head();
    return expression->isAtom() || !head->isSymbol() ? std::string_view() : head->text();
}

// The same arguments, but for the first, under another head.
ExprRef makeCounterpart(std::string_view head, ExprObject const* expression, ExprRef first)
{
    std::vector<ExprRef> arguments = ArgumentsOf(expression);
    if (!arguments.empty())
        arguments[0] = std::move(first);
    return MakeFunctionExpr(MakeSymbolExpr(head), std::span(arguments));
}

ExprRef convertPrimitives(ExprObject const* graphics, std::span<Primitive const> primitives,
                          std::string_view Primitive::*from, std::string_view Primitive::*to,
                          ExprFunction const& convertText)
{
    if (graphics->isAtom() || graphics->isPackedArray())
        return graphics;
    const ExprRef converted = ExprMapParts(graphics, [&](ExprObject const* part) {
        return convertPrimitives(part, primitives, from, to, convertText);
    });
    const auto row = std::ranges::find(primitives, headName(graphics), from);
    if (row == primitives.end())
        return converted;
    if (graphics->length() == 0 && !row->usual.empty())
        return MakeFunctionExpr(MakeSymbolExpr((*row).*to), std::array{ParseStringToExpr(row->usual)});
    const bool isText = row->head == "Text" && graphics->length() > 0;
    return makeCounterpart((*row).*to, converted.get(),
                           isText ? convertText(graphics->part(1)) : ExprRef(converted->part(1)));
}

// Button[label, action] and its box, whose action stands among the options.
ExprRef makeButtonBox(ExprObject const* button, ExprFunction const& toBoxes)
{
    ExprObject const* const action = button->part(2);
    return MakeFunctionExpr("ButtonBox", toBoxes(button->part(1)),
                            MakeFunctionExpr(Symbol::RuleDelayed, MakeSymbolExpr("ButtonFunction"),
                                             action ? action : BuiltinSymbol(Symbol::Null)),
                            MakeRuleExpr(MakeSymbolExpr("Evaluator"), Symbol::Automatic));
}

ExprRef readButtonBox(ExprObject const* box, ExprFunction const& fromBoxes)
{
    ExprRef action = Symbol::Null;
    for (int i = 2; i <= box->length(); ++i)
        if (box->part(i)->isRule() && headName(box->part(i)) == "RuleDelayed")
            action = box->part(i, 2);
    return MakeFunctionExpr("Button", fromBoxes(box->part(1)), action);
}

ExprRef mapCells(ExprObject const* rows, ExprFunction const& convert)
{
    return ExprMapParts(rows, [&](ExprObject const* row) -> ExprRef {
        if (!row->isList())
            return row;
        return ExprMapParts(row, [&](ExprObject const* cell) -> ExprRef {
            return cell == BuiltinSymbol(Symbol::List) ? ExprRef(cell) : convert(cell);
        });
    });
}

ExprRef makeContents(ExprObject const* contents, Contents kind, ExprFunction const& toBoxes)
{
    switch (kind) {
    case Contents::Same:
        return contents;
    case Contents::Boxes:
        return toBoxes(contents);
    case Contents::Dynamic:
        return MakeFunctionExpr(Symbol::ToBoxes, contents, Symbol::StandardForm);
    case Contents::Cells:
        return mapCells(contents, toBoxes);
    case Contents::Graphics2D:
        return convertPrimitives(contents, primitives2D, &Primitive::head, &Primitive::box, toBoxes);
    case Contents::Graphics3D:
        return convertPrimitives(contents, primitives3D, &Primitive::head, &Primitive::box, toBoxes);
    }
    return contents;
}

ExprRef readContents(ExprObject const* contents, Contents kind, ExprFunction const& fromBoxes)
{
    switch (kind) {
    case Contents::Boxes:
        return fromBoxes(contents);
    case Contents::Dynamic:
        return contents->isCallOf(Symbol::ToBoxes) && contents->length() > 0 ? contents->part(1) : contents;
    case Contents::Graphics2D:
        return convertPrimitives(contents, primitives2D, &Primitive::box, &Primitive::head, fromBoxes);
    case Contents::Graphics3D:
        return convertPrimitives(contents, primitives3D, &Primitive::box, &Primitive::head, fromBoxes);
    default:
        return contents;
    }
}

}

bool IsDisplayedHead(std::string_view head)
{
    return std::ranges::find(displayedHeads, head, &DisplayedHead::head) != std::end(displayedHeads);
}

std::vector<std::string_view> DisplayedHeadNames()
{
    std::vector<std::string_view> names;
    std::ranges::transform(displayedHeads, std::back_inserter(names), &DisplayedHead::head);
    return names;
}

ExprRef MakeDisplayedBox(ExprObject const* expression, ExprFunction const& toBoxes)
{
    const auto row = std::ranges::find(displayedHeads, headName(expression), &DisplayedHead::head);
    if (row == std::end(displayedHeads) || expression->length() == 0)
        return nullptr;
    if (row->head == "Button")
        return makeButtonBox(expression, toBoxes);
    return makeCounterpart(row->box, expression, makeContents(expression->part(1), row->contents, toBoxes));
}

ExprRef ReadDisplayedBox(ExprObject const* box, ExprFunction const& fromBoxes)
{
    const auto row = std::ranges::find(displayedHeads, headName(box), &DisplayedHead::box);
    if (row == std::end(displayedHeads) || !row->isReadBack || box->length() == 0)
        return nullptr;
    if (row->head == "Button")
        return readButtonBox(box, fromBoxes);
    return makeCounterpart(row->head, box, readContents(box->part(1), row->contents, fromBoxes));
}
