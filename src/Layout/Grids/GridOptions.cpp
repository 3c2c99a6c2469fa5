#include "Layout/Grids/GridOptions.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Options/CommandNumbers.h"

#include <algorithm>

namespace {

using enum CommandOrOption;

constexpr CommandOrOption SpecificationOptions[] = {
    GridBoxOptionsGridBoxSpacings,   GridBoxOptionsGridBoxDividers,  GridBoxOptionsGridBoxFrame,
    GridBoxOptionsGridBoxBackground, GridBoxOptionsGridBoxItemStyle, GridBoxOptionsGridBoxAlignment,
    GridBoxOptionsGridBoxItemSize};

constexpr CommandOrOption OlderOptions[] = {
    GridBoxOptionsGridFrame,     GridBoxOptionsGridFrameMargins, GridBoxOptionsRowLines,
    GridBoxOptionsColumnLines,   GridBoxOptionsRowBackgrounds,   GridBoxOptionsColumnBackgrounds,
    GridBoxOptionsRowSpacings,   GridBoxOptionsColumnSpacings,   GridBoxOptionsColumnWidths,
    GridBoxOptionsRowAlignments, GridBoxOptionsColumnAlignments, GridBoxOptionsRowMinHeight};

// The names of the parts of a specification, where it is written as rules.
struct NamedPart
{
    char const* name;
    int part, index;
};
constexpr NamedPart NamedParts[] = {{"Columns", 1, 1},     {"ColumnsIndexed", 1, 2}, {"Rows", 2, 1},
                                    {"RowsIndexed", 2, 2}, {"Items", 3, 1},          {"ItemsIndexed", 3, 2}};

bool isListOfRules(ExprObject const* value)
{
    return value && value->isList() && value->length() > 0 && value->part(1)->isRule();
}

template <class Change>
ExprRef changeEntries(ExprRef const& value, Change change)
{
    if (!value->isList())
        return change(value);
    std::vector<ExprRef> entries = ArgumentsOf(value.get());
    for (ExprRef& entry : entries)
        entry = changeEntries(entry, change);
    return MakeListExpr(std::span(entries));
}

// Element i, and of that element j, as far as these are lists.
ExprRef sideOf(ExprObject const* sides, int i, int j)
{
    for (const int index : {i, j})
        if (sides->isList() && sides->length() >= index)
            sides = sides->part(index);
    return sides;
}

// Where older options have fewer elements than there are places, the last one goes on.
ExprRef repeatLast(ExprRef value)
{
    if (value->isListOf(1))
        value = value->part(1);
    if (!value->isList())
        return MakeListExpr(MakeListExpr(value));
    const int count = value->length();
    if (count == 0 || value->part(count)->isList())
        return value;
    return ExprReplacePart(value, count, MakeListExpr(ExprRef(value->part(count))));
}

ExprRef repeatLastWithin(ExprRef value, ExprRef first, ExprRef last)
{
    if (value->isListOf(1))
        value = value->part(1);
    if (!value->isList() && value == first && value == last)
        return MakeListExpr(MakeListExpr(value));
    return ExprWithFirstAndLast(repeatLast(value), first, last);
}

ExprRef lineValue(ExprRef const& line)
{
    if (line == ExprRef(Symbol::True) || (line->isMachineInteger() && line->integerValue() == 1))
        return Symbol::True;
    const bool isThickness = line->isNumber() && line->realValue() != 0;
    if (isThickness)
        return MakeFunctionExpr("AbsoluteThickness", line);
    return line->isAtom() ? ExprRef(Symbol::False) : line;
}

}

void GridBoxOptions::optionsChanged()
{
    deriveSpecifications();
    for (const CommandOrOption option : OlderOptions)
        setPresent(option, false);
    for (const CommandOrOption option : SpecificationOptions)
        normalizeGridSpecification(option);
}

bool GridBoxOptions::hasAnyOption(std::initializer_list<CommandOrOption> options) const
{
    return std::ranges::any_of(options, [this](CommandOrOption option) { return hasOption(option); });
}

void GridBoxOptions::setSpecification(CommandOrOption option, ExprRef columns, ExprRef rows)
{
    const ExprRef noRules = MakeListExpr();
    setOptionFromExpr(option, MakeListExpr(MakeListExpr(std::move(columns), noRules),
                                           MakeListExpr(std::move(rows), noRules))
                                  .get());
}

void GridBoxOptions::deriveSpecifications()
{
    const auto given = [this](CommandOrOption command) { return ExprRef(option(command)->written()); };
    const auto side = [this](CommandOrOption command, int i, int j) {
        return sideOf(option(command)->display(), i, j);
    };

    if (hasAnyOption({GridBoxOptionsGridFrame, GridBoxOptionsRowLines, GridBoxOptionsColumnLines})) {
        const ExprRef columns =
            repeatLastWithin(given(GridBoxOptionsColumnLines), side(GridBoxOptionsGridFrame, 1, 1),
                             side(GridBoxOptionsGridFrame, 1, 2));
        const ExprRef rows =
            repeatLastWithin(given(GridBoxOptionsRowLines), side(GridBoxOptionsGridFrame, 2, 2),
                             side(GridBoxOptionsGridFrame, 2, 1));
        setSpecification(GridBoxOptionsGridBoxDividers, changeEntries(columns, lineValue),
                         changeEntries(rows, lineValue));
    }
    if (hasAnyOption(
            {GridBoxOptionsGridFrameMargins, GridBoxOptionsRowSpacings, GridBoxOptionsColumnSpacings})) {
        const auto inEms = [](double factor) {
            return [factor](ExprRef const& space) {
                return space->isNumber()
                           ? MakeFunctionExpr("Offset", MakeRealExpr(space->realValue() * factor))
                           : space;
            };
        };
        const ExprRef columns =
            repeatLastWithin(given(GridBoxOptionsColumnSpacings), side(GridBoxOptionsGridFrameMargins, 1, 1),
                             side(GridBoxOptionsGridFrameMargins, 1, 2));
        const ExprRef rows =
            repeatLastWithin(given(GridBoxOptionsRowSpacings), side(GridBoxOptionsGridFrameMargins, 2, 2),
                             side(GridBoxOptionsGridFrameMargins, 2, 1));
        setSpecification(GridBoxOptionsGridBoxSpacings, changeEntries(columns, inEms(0.7)),
                         changeEntries(rows, inEms(1 / 2.5)));
    }
    if (hasAnyOption({GridBoxOptionsRowBackgrounds, GridBoxOptionsColumnBackgrounds}))
        setSpecification(GridBoxOptionsGridBoxBackground, repeatLast(given(GridBoxOptionsColumnBackgrounds)),
                         repeatLast(given(GridBoxOptionsRowBackgrounds)));
    if (hasAnyOption({GridBoxOptionsRowAlignments, GridBoxOptionsColumnAlignments}))
        setSpecification(GridBoxOptionsGridBoxAlignment, repeatLast(given(GridBoxOptionsColumnAlignments)),
                         repeatLast(given(GridBoxOptionsRowAlignments)));
    if (hasAnyOption({GridBoxOptionsColumnWidths, GridBoxOptionsRowMinHeight})) {
        const auto widthValue = [](ExprRef const& width) {
            const bool isFraction = width->isNumber() && width->realValue() > 0 && width->realValue() < 1;
            return isFraction ? MakeFunctionExpr(Symbol::Scaled, width) : width;
        };
        setSpecification(GridBoxOptionsGridBoxItemSize,
                         changeEntries(repeatLast(given(GridBoxOptionsColumnWidths)), widthValue),
                         repeatLast(given(GridBoxOptionsRowMinHeight)));
    }
}

// Rules become the plain lists; of several rules for one part the last counts.
void GridBoxOptions::normalizeGridSpecification(CommandOrOption command)
{
    ExprObject const* const rules = option(command)->written();
    if (!isListOfRules(rules))
        return;
    ExprRef parts[3][2];
    for (NamedPart const& named : NamedParts) {
        ExprRef& part = parts[named.part - 1][named.index - 1];
        part = Symbol::Inherited;
        for (int i = 1; i <= rules->length(); ++i) {
            ExprObject const* const rule = rules->part(i);
            if (!rule->isAtom() && rule->length() == 2 && rule->part(1)->isString() &&
                std::string_view(rule->text(1)) == named.name)
                part = rule->part(2);
        }
    }
    const bool wasGiven = hasOption(command);
    setOptionFromExpr(command,
                      MakeListExpr(MakeListExpr(std::span(parts[0])), MakeListExpr(std::span(parts[1])),
                                   MakeListExpr(std::span(parts[2])))
                          .get());
    setPresent(command, wasGiven);
}

ExprRef GridBoxOptions::exportOptionValue(CommandOrOption command, ExprObject const* value) const
{
    const bool isSpecification =
        std::ranges::find(SpecificationOptions, command) != std::end(SpecificationOptions);
    if (!isSpecification || !value->isList() || isListOfRules(value))
        return value;
    std::vector<ExprRef> rules;
    for (NamedPart const& named : NamedParts) {
        ExprObject const* const outer = named.part <= value->length() ? value->part(named.part) : nullptr;
        const bool isThere = outer && outer->isList() && named.index <= outer->length();
        if (isThere && outer->part(named.index) != BuiltinSymbol(Symbol::Inherited))
            rules.push_back(MakeRuleExpr(MakeStringExpr(named.name), outer->part(named.index)));
    }
    return MakeListExpr(std::span(rules));
}

// {row, column} or {{row, column}, position} names an item; column 0 stands for the whole row.
void GridBoxOptions::readBaseline()
{
    OptionValue const* const value = option(GridBoxOptionsBaselinePosition);
    const auto orElse = [](double position, BaselinePosition automatic) {
        return int(position) == BaselinePosition::Automatic ? double(automatic) : position;
    };
    baselinePosition.position = orElse(value->doublePairValue().x, BaselinePosition::Axis);
    baselinePosition.reference = orElse(value->doublePairValue().y, BaselinePosition::Baseline);

    ExprObject const* place = value->value();
    if (place && place->isRule())
        place = place->part(1);
    if (place && place->isList() && place->part(1)->isList())
        place = place->part(1);
    baselineItem = {};
    if (place && place->isListOf(2))
        baselineItem = {place->partInteger(1), place->partInteger(2)};
}

void GridBoxOptions::computeLocalValues()
{
    const auto specification = [this](CommandOrOption command) {
        return GridSpecification(option(command)->value());
    };
    spacings = specification(GridBoxOptionsGridBoxSpacings);
    dividers = specification(GridBoxOptionsGridBoxDividers);
    frame = specification(GridBoxOptionsGridBoxFrame);
    background = specification(GridBoxOptionsGridBoxBackground);
    itemStyle = specification(GridBoxOptionsGridBoxItemStyle);
    alignment = specification(GridBoxOptionsGridBoxAlignment);
    itemSize = specification(GridBoxOptionsGridBoxItemSize);

    readBaseline();
    isDissolvedWhenOne = option(GridBoxOptionsAutoDelete)->boolValue();
    changesScriptLevel = option(GridBoxOptionsAllowScriptLevelChange)->boolValue();
    hasEqualRows = option(GridBoxOptionsRowsEqual)->boolValue();
    hasEqualColumns = option(GridBoxOptionsColumnsEqual)->boolValue();
}
