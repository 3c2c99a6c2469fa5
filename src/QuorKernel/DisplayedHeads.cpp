#include "QuorKernel/DisplayedHeads.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/LogarithmicAxes.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/PlotLegends.h"
#include "QuorKernel/PlotOptions.h"
#include "QuorKernel/TableOptions.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

namespace {

// What happens to the first argument on its way into the box; the others stay.
enum class Contents
{
    Same,    // it stays too
    Boxes,   // its boxes
    Scripts, // the boxes of all
    Dynamic, // evaluated by the front end, which asks for its boxes
    Cells,   // boxes in rows and columns
    Column,  // boxes in one column
    Row,     // boxes side by side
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
    {"LocatorPane", "LocatorPaneBox", Contents::Same},
    {"ColorSetter", "ColorSetterBox", Contents::Same},
    {"Opener", "OpenerBox", Contents::Same},
    {"PopupMenu", "PopupMenuBox", Contents::Same},
    {"Setter", "SetterBox", Contents::Same},
    {"TabView", "TabViewBox", Contents::Same},
    {"Toggler", "TogglerBox", Contents::Same},
    {"PaneSelector", "PaneSelectorBox", Contents::Same},
    {"DynamicModule", "DynamicModuleBox", Contents::Same},
    {"Tooltip", "TooltipBox", Contents::Boxes},
    {"Panel", "PanelBox", Contents::Boxes, false},
    {"Button", "ButtonBox", Contents::Boxes},
    {"Grid", "GridBox", Contents::Cells, false},
    {"Column", "GridBox", Contents::Column, false},
    {"Row", "RowBox", Contents::Row, false},
    {"Framed", "FrameBox", Contents::Boxes, false},
    {"Style", "StyleBox", Contents::Boxes, false},
    {"Subscript", "SubscriptBox", Contents::Scripts, false},
    {"Superscript", "SuperscriptBox", Contents::Scripts, false},
    {"HoldForm", "TagBox", Contents::Boxes, false},
    {"EventHandler", "TagBox", Contents::Boxes, false},
    {"Graphics", "GraphicsBox", Contents::Graphics2D},
    {"Graphics3D", "Graphics3DBox", Contents::Graphics3D},
};

struct Primitive
{
    std::string_view head, box;
    std::string_view usual = {}; // what Sphere[] and the like stand for
};
// Where several have one box, it is read back as the first.
constexpr Primitive primitives2D[] = {
    {"Point", "PointBox"},
    {"Line", "LineBox"},
    {"Arrow", "ArrowBox"},
    {"Polygon", "PolygonBox"},
    {"Circle", "CircleBox", "{0, 0}"},
    {"Disk", "DiskBox", "{0, 0}"},
    {"Rectangle", "RectangleBox", "{0, 0}"},
    {"Raster", "RasterBox"},
    {"Inset", "InsetBox"},
    {"Text", "InsetBox"},
    {"Locator", "LocatorBox"},
    {"GraphicsComplex", "GraphicsComplexBox"},
    {"GraphicsGroup", "GraphicsGroupBox"},
    {"GeometricTransformation", "GeometricTransformationBox"},
    {"Style", "StyleBox"},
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
    {"Style", "StyleBox"},
    {"Text", "Text3DBox"},
    {"Inset", "Text3DBox"},
};

// The options of graphics that hold boxes.
enum class OptionContents
{
    Label,
    AxisLabels,
    SideLabels, // one for each axis, or {{left, right}, {bottom, top}}
    Ticks,
    Primitives
};
constexpr struct
{
    std::string_view name;
    OptionContents contents;
} graphicsOptions[] = {
    {"AxesLabel", OptionContents::AxisLabels},  {"Epilog", OptionContents::Primitives},
    {"FrameLabel", OptionContents::SideLabels}, {"FrameTicks", OptionContents::Ticks},
    {"PlotLabel", OptionContents::Label},       {"Prolog", OptionContents::Primitives},
    {"Ticks", OptionContents::Ticks},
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

// Boxes of graphics know numbers alone: null where Pi and the like do not make one.
ExprRef numberOf(ExprObject const* value)
{
    const bool mayBeNumber = (value->isSymbol() && IsNamedValue(value->text())) ||
                             value->isCallOf(Symbol::Plus) || value->isCallOf(Symbol::Times) ||
                             value->isCallOf(Symbol::Power);
    const ExprRef known = mayBeNumber ? EvaluateConstants(value) : nullptr;
    return known && known->isNumber() ? known : nullptr;
}

ExprRef withNumbers(ExprObject const* value)
{
    if (value->isList() && !value->isPackedArray())
        return ExprMapParts(value, withNumbers);
    const ExprRef number = numberOf(value);
    return number ? number : ExprRef(value);
}

// Graphics to their boxes, or back.
class GraphicsConverter
{
public:
    GraphicsConverter(Contents kind, bool makesBoxes, ExprFunction const& convertText)
        : primitives(kind == Contents::Graphics3D ? std::span<Primitive const>(primitives3D) : primitives2D),
          makesBoxes(makesBoxes), convertText(convertText)
    {}

    ExprRef convert(std::string_view head, ExprObject const* graphics) const
    {
        std::vector<ExprRef> arguments = ArgumentsOf(graphics);
        arguments[0] = convertPrimitives(arguments[0].get(), primitives);
        for (std::size_t i = 1; i < arguments.size(); ++i)
            arguments[i] = convertOption(arguments[i].get());
        return MakeFunctionExpr(MakeSymbolExpr(head), std::span(arguments));
    }

    // Primitives stand there; else what is in them.
    ExprRef convertPrimitives(ExprObject const* graphics, std::span<Primitive const> table,
                              bool isContent = true) const;

private:
    ExprRef convertWrapper(ExprObject const* graphics, std::span<Primitive const> table) const;
    ExprRef convertOption(ExprObject const* option) const;
    ExprRef convertLabel(ExprObject const* label) const;
    ExprRef convertLabels(ExprObject const* labels, int levels) const;
    ExprRef convertTicks(ExprObject const* ticks, bool isOfFrame) const;
    ExprRef convertTicksOfAxis(ExprObject const* ticks) const;
    ExprRef convertTick(ExprObject const* tick) const;

    std::span<Primitive const> primitives;
    bool makesBoxes;
    ExprFunction const& convertText;
};

// A text is turned as it is seen, whatever the scales of the plot are. Null where it has a direction already,
// or has no place in the plot that would turn with it.
ExprRef makeTurnedText(ExprObject const* text, double cosine, double sine, ExprObject const* shift)
{
    constexpr std::size_t Place = 1, Direction = 4;
    std::vector<ExprRef> parts = ArgumentsOf(text);
    const auto firstOption = std::ranges::find_if(parts, &ExprObject::isRule, &ExprRef::get);
    const std::vector<ExprRef> options(firstOption, parts.end());
    parts.erase(firstOption, parts.end());
    if (parts.size() > Direction || (shift && (parts.size() <= Place || !parts[Place]->isVector(2))))
        return nullptr;
    if (shift) {
        const double x = parts[Place]->partReal(1), y = parts[Place]->partReal(2);
        parts[Place] = MakeListExpr(
            {x * cosine - y * sine + shift->partReal(1), x * sine + y * cosine + shift->partReal(2)});
    }
    parts.resize(std::max(parts.size(), Direction), Symbol::Automatic);
    parts.push_back(MakeListExpr({cosine, sine}));
    parts.insert(parts.end(), options.begin(), options.end());
    return MakeFunctionExpr(text->head(), std::span(parts));
}

// Turned about its middle, or about a point of the plot.
ExprRef makeRotation(ExprRef content, ExprObject const* rotation)
{
    const double angle = Evaluate(MakeFunctionExpr("N", rotation->part(2)).get())->realValue();
    const double cosine = std::cos(angle), sine = std::sin(angle);
    const ExprRef about = rotation->length() > 2 ? withNumbers(rotation->part(3)) : nullptr;
    const bool hasPoint = about && about->isVector(2);
    const ExprRef place = hasPoint
                              ? MakeListExpr({about->partReal(1) * (1 - cosine) + about->partReal(2) * sine,
                                              about->partReal(2) * (1 - cosine) - about->partReal(1) * sine})
                              : MakeSymbolExpr("Center");
    if (headName(rotation->part(1)) == "Text")
        if (ExprRef text = makeTurnedText(content.get(), cosine, sine, hasPoint ? place.get() : nullptr))
            return text;
    return MakeFunctionExpr(
        "GeometricTransformationBox", std::move(content),
        MakeListExpr(MakeListExpr(MakeListExpr({cosine, -sine}), MakeListExpr({sine, cosine})), place));
}

// A box has one transformation; of several each makes its own picture. {{m, v}, …} and {m, …} are several,
// {m, v} and m are one. The same holds for shifts, {v, …} and v.
ExprRef makeTransformations(ExprRef const& content, ExprObject const* given, bool isShift)
{
    const auto isTransformation = [isShift](ExprObject const* part) {
        return part->isList() && part->length() > 0 && (isShift || part->part(1)->isList());
    };
    const auto makeOne = [&content](ExprObject const* transformation) {
        return MakeFunctionExpr("GeometricTransformationBox", content, ExprRef(transformation));
    };
    const std::vector<ExprRef> parts = ArgumentsOf(given);
    if (!given->isList() || parts.empty() || !std::ranges::all_of(parts, isTransformation, &ExprRef::get))
        return makeOne(given);
    std::vector<ExprRef> pictures;
    std::ranges::transform(parts, std::back_inserter(pictures), makeOne, &ExprRef::get);
    return MakeListExpr(std::span(pictures));
}

// What stands around primitives; null for anything else.
ExprRef GraphicsConverter::convertWrapper(ExprObject const* graphics, std::span<Primitive const> table) const
{
    const std::string_view head = headName(graphics);
    const bool isInSpace = table.data() == primitives3D;
    const auto content = [&] { return convertPrimitives(graphics->part(1), table); };
    if (head == (makesBoxes ? "Tooltip" : "TooltipBox") && graphics->length() >= 2)
        return ExprReplacePart(makeCounterpart(makesBoxes ? "TooltipBox" : "Tooltip", graphics, content()), 2,
                               convertText(graphics->part(2)));
    if (makesBoxes && head == "Rotate" && graphics->length() >= 2 && !isInSpace)
        return makeRotation(content(), graphics);
    if (makesBoxes && (head == "Translate" || head == "GeometricTransformation") && graphics->length() == 2 &&
        !isInSpace)
        return makeTransformations(content(), withNumbers(graphics->part(2)).get(), head == "Translate");
    // The front end asks for the boxes when it shows them.
    const ExprRef form = MakeSymbolExpr(isInSpace ? "Graphics3D" : "Graphics");
    if (makesBoxes && head == "Dynamic" && graphics->length() >= 1)
        return makeCounterpart(
            "DynamicBox", graphics,
            MakeFunctionExpr(Symbol::ToBoxes, graphics->part(1), Symbol::StandardForm, form));
    if (!makesBoxes && head == "DynamicBox" && graphics->length() >= 1)
        return makeCounterpart("Dynamic", graphics,
                               graphics->part(1)->isCallOf(Symbol::ToBoxes, 3) ? graphics->part(1, 1)
                                                                               : graphics->part(1));
    return nullptr;
}

// What a Dynamic says of colours and sizes holds for all that follows it in its list, and so that comes into
// it. Null where there is no such Dynamic.
ExprRef withDynamicDirective(ExprObject const* list)
{
    const auto isDirective = [](ExprObject const* part) {
        return headName(part) == "Dynamic" && part->length() > 0 && !part->part(1)->isList() &&
               !IsPrimitive(headName(part->part(1)));
    };
    int place = 1;
    while (place < list->length() && !isDirective(list->part(place)))
        ++place;
    if (place >= list->length())
        return nullptr;
    std::vector<ExprRef> parts = ArgumentsOf(list);
    std::vector<ExprRef> held(parts.begin() + place - 1, parts.end());
    const ExprRef dynamic = held.front();
    held.front() = dynamic->part(1);
    parts.resize(std::size_t(place));
    parts.back() = ExprReplacePart(dynamic, 1, MakeListExpr(std::span(held)));
    return MakeListExpr(std::span(parts));
}

ExprRef GraphicsConverter::convertPrimitives(ExprObject const* graphics, std::span<Primitive const> table,
                                             bool isContent) const
{
    if (ExprRef number = makesBoxes ? numberOf(graphics) : nullptr)
        return number;
    if (!graphics->isCall())
        return graphics;
    if (ExprRef wrapped = isContent ? convertWrapper(graphics, table) : nullptr)
        return wrapped;
    if (const ExprRef led =
            makesBoxes && isContent && graphics->isList() ? withDynamicDirective(graphics) : nullptr)
        return convertPrimitives(led.get(), table);
    if (graphics->isCallOf(Symbol::Function) || headName(graphics) == "Dynamic")
        return graphics;
    const auto from = makesBoxes ? &Primitive::head : &Primitive::box;
    const auto to = makesBoxes ? &Primitive::box : &Primitive::head;
    const auto row = std::ranges::find(table, headName(graphics), from);
    if (row != table.end() && graphics->length() == 0 && !row->usual.empty())
        return MakeFunctionExpr(MakeSymbolExpr((*row).*to), ParseStringToExpr(row->usual));
    if (row != table.end() && graphics->length() > 0 && (row->head == "Text" || row->head == "Inset")) {
        std::vector<ExprRef> arguments = ArgumentsOf(graphics);
        arguments[0] = convertText(arguments[0].get());
        for (std::size_t i = 1; i < arguments.size(); ++i)
            arguments[i] = convertPrimitives(arguments[i].get(), table, false);
        const ExprRef text = MakeFunctionExpr(MakeSymbolExpr((*row).*to), std::span(arguments));
        // The direction of a text stands where insets have their size.
        const bool hasDirection = row->head == "Text" && row->box == "InsetBox" && text->length() == 4;
        return hasDirection ? ExprAppend(ExprReplacePart(text, 4, Symbol::Automatic), text->part(4)) : text;
    }
    // Only these hold primitives; what others have can be Dynamic itself.
    constexpr std::string_view holders[] = {"GraphicsGroup", "GraphicsComplex", "GeometricTransformation",
                                            "Style"};
    const bool holdsContent =
        graphics->isList() ? isContent
                           : row != table.end() && std::ranges::find(holders, row->head) != std::end(holders);
    const ExprRef converted = ExprMapParts(
        graphics, [&](ExprObject const* part) { return convertPrimitives(part, table, holdsContent); });
    if (row == table.end())
        return converted;
    // The points that its content shares are none.
    const ExprRef first = row->head == "GraphicsComplex" ? convertPrimitives(graphics->part(1), table, false)
                                                         : ExprRef(converted->part(1));
    return makeCounterpart((*row).*to, converted.get(), first);
}

ExprRef GraphicsConverter::convertOption(ExprObject const* option) const
{
    const std::string_view name =
        option->isRule() && option->part(1)->isSymbol() ? option->part(1)->text() : std::string_view();
    for (auto const& row : graphicsOptions) {
        if (row.name != name)
            continue;
        ExprObject const* const value = option->part(2);
        if (row.contents == OptionContents::Primitives)
            return ExprReplacePart(option, 2, convertPrimitives(value, primitives2D));
        if (row.contents == OptionContents::Ticks && makesBoxes)
            return ExprReplacePart(option, 2, convertTicks(value, name == "FrameTicks"));
        const auto isOfSides = [](ExprRef const& part) { return part->isListOf(2); };
        const bool hasSides = row.contents == OptionContents::SideLabels && value->isList() &&
                              std::ranges::all_of(ArgumentsOf(value), isOfSides);
        const int levels = row.contents == OptionContents::Label        ? 0
                           : row.contents == OptionContents::AxisLabels ? 1
                           : row.contents == OptionContents::Ticks      ? 3
                                                                        : 1 + hasSides;
        return ExprReplacePart(option, 2, convertLabels(value, levels));
    }
    return makesBoxes && !name.empty() ? ExprReplacePart(option, 2, withNumbers(option->part(2)))
                                       : ExprRef(option);
}

// The parts of a list, whose head stays.
ExprRef mapList(ExprObject const* list, ExprFunction const& change)
{
    std::vector<ExprRef> parts = ArgumentsOf(list);
    std::ranges::transform(parts, parts.begin(), change, &ExprRef::get);
    return MakeListExpr(std::span(parts));
}

// {x, y} has those of each axis, {{left, right}, {bottom, top}} those of each side of a frame.
ExprRef GraphicsConverter::convertTicks(ExprObject const* ticks, bool isOfFrame) const
{
    const auto ofAxis = [this](ExprObject const* part) { return convertTicksOfAxis(part); };
    if (!ticks->isList())
        return ticks;
    if (!isOfFrame || !HasFourSides(ticks))
        return mapList(ticks, ofAxis);
    return mapList(ticks, [&](ExprObject const* sides) { return mapList(sides, ofAxis); });
}

ExprRef GraphicsConverter::convertTicksOfAxis(ExprObject const* ticks) const
{
    return ticks->isList() ? mapList(ticks, [this](ExprObject const* tick) { return convertTick(tick); })
                           : ExprRef(ticks);
}

// A place, or {place, label, length, looks}. What is no plain number is its own label: Pi stands at 3.14.
ExprRef GraphicsConverter::convertTick(ExprObject const* tick) const
{
    const bool isPlace = !tick->isList();
    if (!isPlace && tick->length() < 2)
        return withNumbers(tick);
    ExprRef place = withNumbers(isPlace ? tick : tick->part(1));
    ExprObject const* const label = isPlace ? tick : tick->part(2);
    if (label->isNumber())
        return isPlace ? place : withNumbers(tick);
    const bool isEmpty = label == BuiltinSymbol(Symbol::None) || (label->isString() && *label->text() == 0);
    // In the letters of the numbers beside it.
    const ExprRef shown =
        isEmpty ? ExprRef(label) : MakeFunctionExpr("FormBox", convertText(label), Symbol::StandardForm);
    return isPlace ? MakeListExpr(std::move(place), shown)
                   : ExprReplacePart(ExprReplacePart(tick, 1, std::move(place)), 2, shown);
}

// In lists of so many levels; a list within is itself a label.
ExprRef GraphicsConverter::convertLabels(ExprObject const* labels, int levels) const
{
    if (levels == 0 || !labels->isList())
        return convertLabel(labels);
    return mapList(labels, [&](ExprObject const* part) { return convertLabels(part, levels - 1); });
}

ExprRef GraphicsConverter::convertLabel(ExprObject const* label) const
{
    if (!makesBoxes)
        return label->hasHead("FormBox") && label->length() > 0 ? convertText(label->part(1))
                                                                : ExprRef(label);
    const bool isSetting = label == BuiltinSymbol(Symbol::None) || label == BuiltinSymbol(Symbol::Automatic);
    return isSetting ? ExprRef(label)
                     : MakeFunctionExpr("FormBox", convertText(label), MakeSymbolExpr("TraditionalForm"));
}

// Button[label, action] and its box, whose action stands among the options.
// Button[label, action, options]
ExprRef makeButtonBox(ExprObject const* button, ExprFunction const& toBoxes)
{
    std::vector<ExprRef> arguments = ArgumentsOf(button);
    const ExprRef action = arguments.size() > 1 ? arguments[1] : ExprRef(Symbol::Null);
    arguments.resize(std::max<std::size_t>(arguments.size(), 2));
    arguments[0] = toBoxes(button->part(1));
    arguments[1] = MakeFunctionExpr(Symbol::RuleDelayed, MakeSymbolExpr("ButtonFunction"), action);
    arguments.insert(arguments.begin() + 2, MakeRuleExpr(MakeSymbolExpr("Evaluator"), Symbol::Automatic));
    return MakeFunctionExpr(MakeSymbolExpr("ButtonBox"), std::span(arguments));
}

ExprRef readButtonBox(ExprObject const* box, ExprFunction const& fromBoxes)
{
    std::vector<ExprRef> arguments = {fromBoxes(box->part(1)), Symbol::Null};
    for (int i = 2; i <= box->length(); ++i) {
        const std::string_view option = box->part(i)->isRule() ? NameOfOption(box->part(i)) : "";
        if (option == "ButtonFunction")
            arguments[1] = box->part(i, 2);
        else if (option != "Evaluator")
            arguments.push_back(box->part(i));
    }
    return MakeFunctionExpr(MakeSymbolExpr("Button"), std::span(arguments));
}

// EventHandler[x, {"MouseClicked" :> action, …}]; one rule may stand without a list.
ExprRef makeEventBox(ExprObject const* handler, ExprFunction const& toBoxes)
{
    std::vector<ExprRef> rules = ArgumentsOf(handler);
    rules.erase(rules.begin());
    const ExprRef list = rules.size() == 1 && rules[0]->isList() ? rules[0] : MakeListExpr(std::span(rules));
    return MakeFunctionExpr("TagBox", toBoxes(handler->part(1)), MakeFunctionExpr("EventHandlerTag", list));
}

// Behind locators, variables or what has a tip something stands, or nothing.
ExprRef withSecondContent(ExprRef box, ExprFunction const& convert)
{
    const bool isThere = box->length() > 1 && !box->part(2)->isRule();
    return isThere ? ExprReplacePart(box, 2, convert(box->part(2))) : box;
}
bool hasSecondContent(std::string_view head)
{
    return head == "LocatorPane" || head == "DynamicModule" || head == "Tooltip";
}

// Setter[x, value, label] has a list of values in its box.
ExprRef makeSetterBox(ExprObject const* setter, ExprFunction const& toBoxes)
{
    std::vector<ExprRef> arguments = ArgumentsOf(setter);
    if (arguments.size() > 1)
        arguments[1] = MakeListExpr(arguments[1]);
    if (arguments.size() > 2 && !arguments[2]->isRule())
        arguments[2] = toBoxes(arguments[2].get());
    return MakeFunctionExpr(MakeSymbolExpr("SetterBox"), std::span(arguments));
}

ExprRef readSetterBox(ExprObject const* box, ExprFunction const& fromBoxes)
{
    std::vector<ExprRef> arguments = ArgumentsOf(box);
    if (arguments.size() > 1 && arguments[1]->isListOf(1))
        arguments[1] = ExprRef(arguments[1]->part(1));
    if (arguments.size() > 2 && !arguments[2]->isRule())
        arguments[2] = fromBoxes(arguments[2].get());
    return MakeFunctionExpr(MakeSymbolExpr("Setter"), std::span(arguments));
}

// PopupMenu[x, {value -> label, …}], Toggler[x, {value -> label, …}], PaneSelector[{value -> pane, …}, x]
int placeOfChoices(std::string_view head)
{
    return head == "PopupMenu" || head == "Toggler" ? 2 : head == "PaneSelector" ? 1 : 0;
}
ExprRef makeChoiceBox(ExprObject const* choice, ExprFunction const& toBoxes)
{
    return MakeRuleExpr(choice->isRule() ? choice->part(1) : choice, toBoxes(LabelOfChoice(choice).get()));
}

ExprRef readChoiceBox(ExprObject const* choice, ExprFunction const& fromBoxes)
{
    if (!choice->isRule())
        return choice;
    const ExprRef label = fromBoxes(choice->part(2));
    return label == LabelOfChoice(choice->part(1)) ? ExprRef(choice->part(1))
                                                   : ExprReplacePart(choice, 2, label);
}

ExprRef withChoices(ExprRef control, int place, ExprFunction const& convert,
                    ExprRef (*convertChoice)(ExprObject const*, ExprFunction const&))
{
    if (control->length() < place || !control->part(place)->isList())
        return control;
    control = ExprReplacePart(control, place, mapList(control->part(place), [&](ExprObject const* choice) {
                                  return convertChoice(choice, convert);
                              }));
    constexpr int placeOfOther = 3; // what shows for any other value
    return control->length() < placeOfOther || control->part(placeOfOther)->isRule()
               ? control
               : ExprReplacePart(control, placeOfOther, convert(control->part(placeOfOther)));
}

// TabView[{label -> content, …}, x] has {{1, label -> content}, …} in its box, and 1 shows first.
ExprRef makeTabsBox(ExprObject const* view, ExprFunction const& toBoxes)
{
    std::vector<ExprRef> tabs, arguments = ArgumentsOf(view);
    for (ExprRef const& tab : ArgumentsOf(view->part(1))) {
        const int number = int(tabs.size()) + 1;
        const ExprRef label = tab->isRule() ? toBoxes(tab->part(1)) : toBoxes(MakeIntegerExpr(number).get());
        const ExprRef content = toBoxes(tab->isRule() ? tab->part(2) : tab.get());
        tabs.push_back(MakeListExpr(MakeIntegerExpr(number), MakeRuleExpr(label, content)));
    }
    arguments[0] = MakeListExpr(std::span(tabs));
    if (arguments.size() < 2 || arguments[1]->isRule())
        arguments.insert(arguments.begin() + 1, MakeIntegerExpr(1));
    return MakeFunctionExpr(MakeSymbolExpr("TabViewBox"), std::span(arguments));
}

ExprRef readTabsBox(ExprObject const* box, ExprFunction const& fromBoxes)
{
    const auto readTab = [&](ExprObject const* tab) -> ExprRef {
        ExprObject const* const pane = tab->isListOf(2) ? tab->part(2) : nullptr;
        return pane && pane->isRule() ? MakeRuleExpr(fromBoxes(pane->part(1)), fromBoxes(pane->part(2)))
                                      : ExprRef(tab);
    };
    return makeCounterpart("TabView", box, ExprMapParts(box->part(1), readTab));
}

// Short rows end with cells that show nothing; without a text they would be places to fill in. A table
// without rows is one such cell.
ExprRef makeCells(ExprObject const* rows, ExprFunction const& toBoxes)
{
    const ExprRef nothing = MakeStringExpr("\"\"");
    if (rows->length() == 0)
        return MakeListExpr(MakeListExpr(nothing));
    int width = 1;
    for (int i = 1; i <= rows->length(); ++i)
        width = std::max(width, rows->part(i)->isList() ? rows->part(i)->length() : 1);
    std::vector<ExprRef> made;
    for (ExprRef const& row : ArgumentsOf(rows)) {
        std::vector<ExprRef> cells = ItemsOf(row.get());
        std::ranges::transform(cells, cells.begin(), toBoxes, &ExprRef::get);
        cells.resize(std::size_t(width), nothing);
        made.push_back(MakeListExpr(std::span(cells)));
    }
    return MakeListExpr(std::span(made));
}

ExprRef makeColumn(ExprObject const* elements, ExprFunction const& toBoxes)
{
    if (!elements->isList())
        return MakeListExpr(MakeListExpr(toBoxes(elements)));
    if (elements->length() == 0)
        return makeCells(elements, toBoxes);
    return mapList(elements, [&](ExprObject const* element) { return MakeListExpr(toBoxes(element)); });
}

// Row[{…}, separator]
ExprRef makeRow(ExprObject const* row, ExprFunction const& toBoxes)
{
    const ExprRef separator =
        row->length() > 1 && !row->part(2)->isRule() ? toBoxes(row->part(2)) : ExprRef();
    std::vector<ExprRef> boxes;
    for (ExprRef const& element : ArgumentsOf(row->part(1))) {
        if (separator && !boxes.empty())
            boxes.push_back(separator);
        boxes.push_back(toBoxes(element.get()));
    }
    return MakeFunctionExpr("RowBox", MakeListExpr(std::span(boxes)));
}

// What is typed or chosen in a row moves none of the others.
ExprRef withLeftAlignment(ExprRef const& column)
{
    return ExprAppend(column, ParseStringToExpr("GridBoxAlignment -> {\"Columns\" -> {{Left}}}"));
}

// Toggler[x] goes from True to False and back.
ExprRef withTruthValues(ExprObject const* toggler)
{
    return ExprAppend(toggler, ParseStringToExpr("{True -> True, False -> False}"));
}

ExprRef makeContents(ExprObject const* contents, Contents kind, ExprFunction const& toBoxes)
{
    switch (kind) {
    case Contents::Boxes:
        return toBoxes(contents);
    case Contents::Column:
        return makeColumn(contents, toBoxes);
    case Contents::Dynamic:
        return MakeFunctionExpr(Symbol::ToBoxes, contents, Symbol::StandardForm);
    case Contents::Cells:
        return makeCells(contents, toBoxes);
    default:
        return contents;
    }
}

ExprRef readContents(ExprObject const* contents, Contents kind, ExprFunction const& fromBoxes)
{
    switch (kind) {
    case Contents::Boxes:
        return fromBoxes(contents);
    case Contents::Dynamic:
        return contents->isCallOf(Symbol::ToBoxes) && contents->length() > 0 ? contents->part(1) : contents;
    default:
        return contents;
    }
}

bool isGraphics(Contents contents)
{
    return contents == Contents::Graphics2D || contents == Contents::Graphics3D;
}

}

bool IsDisplayedHead(std::string_view head)
{
    return std::ranges::find(displayedHeads, head, &DisplayedHead::head) != std::end(displayedHeads);
}

bool IsGraphics(ExprObject const* expression)
{
    return expression->hasHead("Graphics") || expression->hasHead("Graphics3D");
}

ExprRef MapTextsOfGraphics(ExprObject const* graphics, ExprFunction const& change)
{
    if (!graphics->isCall() || graphics->isCallOf(Symbol::Function) || headName(graphics) == "Dynamic")
        return graphics;
    if ((headName(graphics) == "Text" || headName(graphics) == "Inset") && graphics->length() > 0)
        return ExprReplacePart(graphics, 1, change(graphics->part(1)));
    if (graphics->isRule() && graphics->part(1)->isSymbol()) {
        const auto row =
            std::ranges::find(graphicsOptions, graphics->text(1), [](auto const& row) { return row.name; });
        if (row != std::end(graphicsOptions) && row->contents != OptionContents::Primitives)
            return ExprReplacePart(graphics, 2, change(graphics->part(2)));
    }
    return ExprMapParts(graphics,
                        [&change](ExprObject const* part) { return MapTextsOfGraphics(part, change); });
}

bool IsPrimitive(std::string_view head)
{
    constexpr std::string_view wrappers[] = {"Rotate", "Tooltip", "Translate"};
    return std::ranges::find(primitives2D, head, &Primitive::head) != std::end(primitives2D) ||
           std::ranges::find(primitives3D, head, &Primitive::head) != std::end(primitives3D) ||
           std::ranges::find(wrappers, head) != std::end(wrappers);
}

ExprRef LabelOfChoice(ExprObject const* choice)
{
    ExprObject const* const value = choice->isRule() ? choice->part(2) : choice;
    constexpr std::string_view colors[] = {"RGBColor", "GrayLevel", "Hue", "CMYKColor"};
    const bool isColor = std::ranges::find(colors, headName(value)) != std::end(colors) &&
                         std::ranges::all_of(ArgumentsOf(value), &ExprObject::isNumber, &ExprRef::get);
    if (!isColor)
        return value;
    const ExprRef patch =
        MakeListExpr(ParseStringToExpr("EdgeForm[GrayLevel[0.5]]"), value, ParseStringToExpr("Rectangle[]"));
    return MakeFunctionExpr("Graphics", patch, ParseStringToExpr("ImageSize -> {24, 12}"),
                            ParseStringToExpr("AspectRatio -> Full"));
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
    if (row->head == "Toggler" && expression->length() == 1)
        return MakeDisplayedBox(withTruthValues(expression).get(), toBoxes);
    if (const int place = placeOfChoices(row->head))
        return withChoices(makeCounterpart(row->box, expression, expression->part(1)), place, toBoxes,
                           makeChoiceBox);
    if (row->head == "Setter")
        return makeSetterBox(expression, toBoxes);
    if (row->head == "TabView")
        return makeTabsBox(expression, toBoxes);
    if (isGraphics(row->contents))
        return GraphicsConverter(row->contents, true, toBoxes)
            .convert(row->box, WithLegendDrawn(WithLogarithmsShown(expression).get()).get());
    const bool needsList = row->contents == Contents::Row || row->contents == Contents::Cells;
    if (needsList && !expression->part(1)->isList())
        return nullptr;
    if (row->contents == Contents::Row)
        return makeRow(expression, toBoxes);
    if (row->head == "HoldForm")
        return MakeFunctionExpr("TagBox", toBoxes(expression->part(1)), expression->head());
    if (row->head == "EventHandler")
        return makeEventBox(expression, toBoxes);
    if (row->contents == Contents::Scripts) {
        if (expression->length() < 2)
            return nullptr;
        const auto toPart = [&toBoxes](ExprObject const* part) { // E₁ and m_E have letters, not numbers
            const bool isLetter = part->isSymbol() && std::string_view(part->text()).size() == 1;
            return isLetter ? MakeStringExpr(part->text()) : toBoxes(part);
        };
        return MakeScriptBox(row->box, ArgumentsOf(expression), toPart);
    }
    ExprRef box =
        makeCounterpart(row->box, expression, makeContents(expression->part(1), row->contents, toBoxes));
    if (row->contents == Contents::Cells)
        return WithTableOptions(box);
    if (row->contents == Contents::Column)
        return withLeftAlignment(WithTableOptions(box));
    return hasSecondContent(row->head) ? withSecondContent(std::move(box), toBoxes) : box;
}

ExprRef MakeScriptBox(std::string_view box, std::vector<ExprRef> const& parts, ExprFunction const& toBoxes)
{
    std::vector<ExprRef> scripts;
    for (ExprRef const& script : std::span(parts).subspan(1)) {
        if (!scripts.empty())
            scripts.push_back(MakeStringExpr(","));
        scripts.push_back(toBoxes(script.get()));
    }
    return MakeFunctionExpr(
        MakeSymbolExpr(box), toBoxes(parts[0].get()),
        scripts.size() == 1 ? scripts[0] : MakeFunctionExpr("RowBox", MakeListExpr(std::span(scripts))));
}

ExprRef MakeGraphicsBoxes(ExprObject const* primitives, bool areInSpace, ExprFunction const& toBoxes)
{
    const Contents kind = areInSpace ? Contents::Graphics3D : Contents::Graphics2D;
    return GraphicsConverter(kind, true, toBoxes)
        .convertPrimitives(primitives, areInSpace ? std::span<Primitive const>(primitives3D) : primitives2D);
}

ExprRef ReadDisplayedBox(ExprObject const* box, ExprFunction const& fromBoxes)
{
    const auto row = std::ranges::find(displayedHeads, headName(box), &DisplayedHead::box);
    if (row == std::end(displayedHeads) || !row->isReadBack || box->length() == 0)
        return nullptr;
    if (row->head == "Button")
        return readButtonBox(box, fromBoxes);
    if (const int place = placeOfChoices(row->head))
        return withChoices(makeCounterpart(row->head, box, box->part(1)), place, fromBoxes, readChoiceBox);
    if (row->head == "Setter")
        return readSetterBox(box, fromBoxes);
    if (row->head == "TabView")
        return readTabsBox(box, fromBoxes);
    if (isGraphics(row->contents))
        return GraphicsConverter(row->contents, false, fromBoxes).convert(row->head, box);
    ExprRef expression =
        makeCounterpart(row->head, box, readContents(box->part(1), row->contents, fromBoxes));
    return hasSecondContent(row->head) ? withSecondContent(std::move(expression), fromBoxes) : expression;
}
