#include "QuorKernel/PlotOptions.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/Colors.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/LogarithmicAxes.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/RequestNames.h"
#include "QuorKernel/Sentences.h"

#include <algorithm>

namespace {

// At 0 where that is there, or so near that the picture can reach to it.
double originIn(Extent const& shown, bool isFixed)
{
    const double reach = isFixed ? 0 : shown.length() / 3;
    return shown.low <= reach && shown.high >= -reach ? 0 : shown.low;
}

// Who calls the data t, a number or a function labels the axis so, and means the name. A name may also stand
// for the labels of all axes.
ExprRef withNamesOfData(ExprObject const* written, ExprRef value, bool isOfAll = true)
{
    if (!value->isList())
        return value->isNumber() || value->containsSymbolNamed("Function")
                   ? MakeFunctionExpr("HoldForm", ExprRef(written))
                   : value;
    const std::vector<ExprRef> parts = ArgumentsOf(value.get());
    if (!written->isList()) {
        const bool isData = isOfAll ? std::ranges::any_of(parts, &ExprObject::isNumber, &ExprRef::get)
                                    : std::ranges::none_of(parts, &ExprObject::isString, &ExprRef::get);
        return isData ? MakeFunctionExpr("HoldForm", ExprRef(written)) : value;
    }
    for (int i = 1; i <= std::min(written->length(), value->length()); ++i)
        value = ExprReplacePart(value.get(), i,
                                withNamesOfData(written->part(i), parts[std::size_t(i - 1)], false));
    return value;
}

ExprRef evaluateOption(ExprObject const* written)
{
    const std::string_view name = NameOfOption(written);
    const bool hasTicks = name == "Ticks" || name == "FrameTicks"; // at Pi/2, not 1.5708
    Kernel& kernel = Kernel::running();
    const Temporarily exact(kernel.keepsExact, hasTicks && kernel.algebra.isFree());
    ExprRef option = hasTicks ? Evaluate(written) : ValueToDraw(written);
    return name == "AxesLabel" || name == "FrameLabel"
               ? ExprReplacePart(option.get(), 2, withNamesOfData(written->part(2), option->part(2)))
               : option;
}

// What would spoil the picture is left out, in words.
ExprRef knownStyle(ExprObject const* style, char const* plot)
{
    if (style->isList() || style->isCallOf("Directive")) {
        std::vector<ExprRef> directives = ArgumentsOf(style);
        for (ExprRef& directive : directives)
            directive = knownStyle(directive.get(), plot);
        return MakeFunctionExpr(ExprRef(style->head()), std::span(directives));
    }
    if (!style->isString() && !(style->isSymbol() && FindUnsetSymbol(style)))
        return ExprRef(style);
    Kernel::running().report(
        plot, "style",
        Told("{1} is no style. Colours have a capital letter and no quotation marks: Red.",
             {WriteForm(style, BuiltinSymbol(Symbol::InputForm))}));
    return Symbol::Automatic;
}

}

std::string_view NameOfOption(ExprObject const* option)
{
    return option->isRule() && option->part(1)->isSymbolOrString() ? option->part(1)->text()
                                                                   : std::string_view();
}

ExprRef OptionOf(ExprObject const* graphics, std::string_view name)
{
    for (int i = 2; i <= graphics->length(); ++i)
        if (NameOfOption(graphics->part(i)) == name)
            return graphics->part(i)->part(2);
    return nullptr;
}

bool HasFourSides(ExprObject const* frameTicks)
{
    const auto isOfSides = [](ExprRef const& sides) {
        return sides->isListOf(2) && !sides->part(1)->isNumber() && !sides->part(2)->isNumber();
    };
    return frameTicks->isListOf(2) && std::ranges::all_of(ArgumentsOf(frameTicks), isOfSides);
}

constexpr std::string_view ofEachPlot[] = {"PlotStyle",   "Joined",     "PlotPoints",
                                           "ChartLabels", "ChartStyle", "PlotLegends"};

std::vector<std::string_view> PlotOptionNames()
{
    std::vector<std::string_view> names(std::begin(ofEachPlot), std::end(ofEachPlot));
    names.insert(names.end(), std::begin(GraphicsOptionNames), std::end(GraphicsOptionNames));
    return names;
}

Extent ExtentOf(std::span<double const> values)
{
    if (values.empty())
        return {};
    const auto [low, high] = std::ranges::minmax(values);
    return {low, high};
}

PlotOptions::PlotOptions(char const* plot, ExprObject const* call, int first, Scales scales) : scales(scales)
{
    for (int i = first; i <= call->length(); ++i)
        add(evaluateOption(call->part(i)).get(), plot);
}

void PlotOptions::add(ExprObject const* option, char const* plot)
{
    const auto mayBeOption = [](ExprObject const* part) { return part->isRule() || part->isList(); };
    if (option->isList() && std::ranges::all_of(ArgumentsOf(option), mayBeOption, &ExprRef::get)) {
        for (int i = 1; i <= option->length(); ++i)
            add(option->part(i), plot);
        return;
    }
    const std::string_view name = NameOfOption(option);
    if (std::string_view(plot) == "Show" && std::ranges::find(ofEachPlot, name) != std::end(ofEachPlot))
        Kernel::running().report(plot, "option", Told("{1} stands in each plot, not in Show.", {name}));
    else if (name == "PlotStyle" || name == "ChartStyle")
        style = knownStyle(option->part(2), plot);
    else if (name == "Joined")
        joined = option->part(2);
    else if (name == "PlotPoints")
        pointCount = option->part(2);
    else if (name == "ChartLabels")
        labels = option->part(2);
    else if (name == "PlotLegends")
        readLegends(option->part(2), plot);
    else if ((name == "Ticks" || name == "FrameTicks") && option->part(2)->isList() &&
             std::ranges::any_of(ArgumentsOf(option->part(2)), &ExprObject::isNumber, &ExprRef::get))
        Kernel::running().report(plot, "option",
                                 Told("{1} has a list for each axis: {{0, 1, 2}, Automatic}.", {name}));
    else if (std::ranges::find(GraphicsOptionNames, name) != std::end(GraphicsOptionNames))
        options.emplace_back(option);
    else if (option->isList() && std::string_view(plot).starts_with("List"))
        Kernel::running().report(plot, "points",
                                 Told("Points stand in one list. Of two columns x and y, "
                                      "Table[{x[[i]], y[[i]]}, {i, Length[x]}] makes them."));
    else
        Kernel::running().report(plot, "option",
                                 name.empty() ? Told("What follows is no option of plots here.")
                                              : Told("{1} is no option of plots here.", {name}));
}

void PlotOptions::readLegends(ExprObject const* setting, char const* plot)
{
    const bool isPlaced = setting->isCallOf("Placed", 2);
    legends = isPlaced ? setting->part(1) : setting;
    placeOfLegend = isPlaced ? PlaceOfLegend(setting->part(2)) : nullptr;
    const bool isAbove = isPlaced && setting->part(2)->isSymbol() && setting->text(2) == std::string("Above");
    if (isPlaced && !placeOfLegend && !isAbove)
        Kernel::running().report(
            plot, "legend",
            Told("A legend stands above the plot, or in it: Placed[{\"a\", \"b\"}, {Right, Top}]."));
}

ExprObject const* PlotOptions::given(std::string_view name) const
{
    const auto found =
        std::ranges::find(options, name, [](ExprRef const& option) { return NameOfOption(option.get()); });
    return found == options.end() ? nullptr : (*found)->part(2);
}

void PlotOptions::set(std::string_view name, ExprRef value)
{
    if (!given(name))
        options.push_back(MakeRuleExpr(MakeSymbolExpr(name), std::move(value)));
}

int PlotOptions::points(int usual, int most) const
{
    ExprObject const* const count =
        pointCount && pointCount->isList() ? pointCount->part(1) : pointCount.get();
    return count && count->isMachineInteger() ? std::clamp(count->integerValue(), 2, most) : usual;
}

bool PlotOptions::isJoined(std::size_t curve, bool usual) const
{
    if (!joined)
        return usual;
    const bool isOfEach = joined->isList() && joined->length() > 0;
    return (isOfEach ? joined->part(int(curve % std::size_t(joined->length())) + 1) : joined.get()) ==
           BuiltinSymbol(Symbol::True);
}

std::vector<ExprRef> PlotOptions::directivesOf(ExprObject const* style)
{
    if (!style || style == BuiltinSymbol(Symbol::Automatic) || style == BuiltinSymbol(Symbol::None))
        return {};
    if (!style->isList() && !style->isCallOf("Directive"))
        return {style};
    std::vector<ExprRef> directives;
    for (int i = 1; i <= style->length(); ++i)
        std::ranges::move(directivesOf(style->part(i)), std::back_inserter(directives));
    return directives;
}

std::vector<ExprRef> PlotOptions::givenStyleOf(std::size_t curve, std::size_t curveCount) const
{
    const bool isOfEach = curveCount > 1 && style && style->isList() && style->length() > 0;
    return directivesOf(isOfEach ? style->part(int(curve % std::size_t(style->length())) + 1) : style.get());
}

std::vector<ExprRef> PlotOptions::styleOf(std::size_t curve, std::size_t curveCount) const
{
    std::vector<ExprRef> directives = {ColorOfCurve(curve)};
    std::ranges::move(givenStyleOf(curve, curveCount), std::back_inserter(directives));
    return directives;
}

void PlotOptions::leaveOutHeadings(ExprObject const* data, bool namesValues)
{
    const auto leaveOut = [data](ExprRef& names) {
        if (!names || !names->isList() || names->length() != data->length())
            return;
        const std::vector<ExprRef> all = ArgumentsOf(names.get());
        names = MakeListExpr(std::span(all).subspan(std::size_t(HeadingCount(data))));
    };
    leaveOut(labels);
    if (namesValues)
        leaveOut(legends);
}

ExprObject const* PlotOptions::labelOf(std::size_t value) const
{
    return labels && labels->isList() && value < std::size_t(labels->length()) ? labels->part(int(value) + 1)
                                                                               : nullptr;
}

void PlotOptions::labelPlaces(std::size_t count)
{
    std::vector<ExprRef> ticks;
    for (std::size_t i = 0; i < count; ++i)
        if (ExprObject const* const label = labelOf(i))
            ticks.push_back(MakeListExpr(MakeIntegerExpr(int(i) + 1), ExprRef(label), MakeIntegerExpr(0)));
    const ExprRef places = MakeListExpr(std::span(ticks));
    set("Ticks", MakeListExpr(places, Symbol::Automatic));
    if (given("Frame"))
        set("FrameTicks", MakeListExpr(MakeListExpr(Symbol::Automatic, Symbol::Automatic),
                                       MakeListExpr(places, Symbol::None)));
}

void PlotOptions::addLegend(std::vector<LegendMark> const& marks, std::vector<ExprRef> const& own,
                            std::vector<ExprRef> const& letters)
{
    if (!legends || legends == Symbol::None || legends == Symbol::False)
        return;
    std::vector<ExprRef> names = ItemsOf(legends.get());
    if (legends == Symbol::Automatic) {
        names = own;
        names.resize(marks.size());
        const OpenSymbols open(Kernel::running().values.open, letters);
        for (std::size_t i = 0; i < names.size(); ++i)
            if (!names[i])
                names[i] = MakeIntegerExpr(int(i) + 1);
            else if (!letters.empty())
                names[i] = MakeFunctionExpr("HoldForm", Evaluate(names[i].get()));
    }
    std::vector<ExprRef> entries;
    for (std::size_t i = 0; i < std::min(marks.size(), names.size()); ++i)
        entries.push_back(MakeLegendEntry(marks[i], styleOf(i, marks.size()), names[i]));
    if (!entries.empty())
        set("PlotLegends", MakeLegend(entries, placeOfLegend));
}

void PlotOptions::showHeights(Extent const& heights)
{
    const double axis = originIn(heights, false);
    set("PlotRange",
        MakeListExpr(Symbol::All, MakeListExpr({ValueAt(std::min(heights.low, axis), scales.y),
                                                ValueAt(std::max(heights.high, axis), scales.y)})));
}

std::optional<Extent> PlotOptions::givenRange(int axis) const
{
    ExprObject const* range = given("PlotRange");
    if (range && range->isListOf(2) && (range->part(1)->isList() || range->part(2)->isList()))
        range = range->part(axis);
    else if (axis == 1)
        range = nullptr;
    return range && range->isVector(2) ? std::optional<Extent>({range->partReal(1), range->partReal(2)})
                                       : std::nullopt;
}

ExprRef PlotOptions::originOf(int axis, Extent const& data) const
{
    if (scaleOf(axis) == Scale::Logarithmic)
        return MakeRealExpr(ValueAt(data.low, Scale::Logarithmic));
    const double place = originIn(data, false);
    return place != 0 && data.length() == 0 ? ExprRef(Symbol::Automatic) : MakeRealExpr(place);
}

void PlotOptions::showAxes(Extent const& places, Extent const& heights)
{
    showAxes(MakeListExpr(originOf(1, places), originOf(2, heights)).get());
}

void PlotOptions::showAxes(ExprObject const* origin)
{
    // One number is how far the heights reach to both sides of 0.
    for (ExprRef& option : options)
        if (NameOfOption(option.get()) == "PlotRange" && option->part(2)->isNumber()) {
            const double reach = option->partReal(2);
            option = ExprReplacePart(option, 2, MakeListExpr({-reach, reach}));
        }
    if (scales.x == Scale::Logarithmic || scales.y == Scale::Logarithmic)
        set(ScalesOfAxes, NamesOfScales(scales));
    if (given("PlotRange"))
        set("PlotRangeClipping", Symbol::True);
    ExprObject const* const frame = given("Frame");
    if (frame && frame != BuiltinSymbol(Symbol::False) && frame != BuiltinSymbol(Symbol::None)) {
        set("Axes", Symbol::False);
        if (ExprObject const* const labels = given("AxesLabel"))
            set("FrameLabel",
                labels->isList() ? ExprRef(labels) : MakeListExpr(Symbol::None, ExprRef(labels)));
    }
    const auto placeOn = [&](int axis) -> ExprRef {
        const std::optional<Extent> range = givenRange(axis);
        return !range                                ? ExprRef(origin->part(axis))
               : scaleOf(axis) == Scale::Logarithmic ? MakeRealExpr(range->low)
                                                     : MakeRealExpr(originIn(*range, true));
    };
    set("AxesOrigin", MakeListExpr(placeOn(1), placeOn(2)));
}

ExprRef PlotOptions::makeGraphics(char const* head, ExprRef contents, std::string_view usual) const
{
    std::vector<ExprRef> arguments = {std::move(contents)};
    std::ranges::copy(options, std::back_inserter(arguments));
    const ExprRef usualOptions = ParseStringToExpr(usual);
    for (ExprRef& option : ArgumentsOf(usualOptions.get()))
        if (!given(NameOfOption(option.get())))
            arguments.push_back(std::move(option));
    return MakeFunctionExpr(MakeSymbolExpr(head), std::span(arguments));
}
