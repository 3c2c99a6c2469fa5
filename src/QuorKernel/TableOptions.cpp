#include "QuorKernel/TableOptions.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/PlotOptions.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

// What a single value is for.
enum class Single
{
    Columns,
    Items,
    Lines, // all of them, between columns and rows
    Table  // the whole, unless it is All
};

constexpr struct
{
    std::string_view name, ofBox;
    Single single;
} tableOptions[] = {
    {"Alignment", "GridBoxAlignment", Single::Items}, {"Background", "GridBoxBackground", Single::Columns},
    {"Dividers", "GridBoxDividers", Single::Lines},   {"Frame", "GridBoxFrame", Single::Table},
    {"ItemSize", "GridBoxItemSize", Single::Columns}, {"ItemStyle", "GridBoxItemStyle", Single::Columns},
    {"Spacings", "GridBoxSpacings", Single::Columns},
};

bool isNamed(ExprObject const* value, std::string_view name)
{
    return value->isSymbol() && value->text() == name;
}

// A list names them one by one; what stands in a list of its own there is repeated.
ExprRef entriesOf(ExprObject const* value)
{
    if (value->isList())
        return value;
    if (isNamed(value, "Center"))
        return ParseStringToExpr("{False, {True}, False}");
    return MakeListExpr(MakeListExpr(isNamed(value, "All") ? ExprRef(Symbol::True) : ExprRef(value)));
}

ExprRef makePart(char const* name, ExprRef entries)
{
    return MakeRuleExpr(MakeStringExpr(name), std::move(entries));
}

ExprRef specificationOf(ExprObject const* value, Single single)
{
    if (value->isList() && value->length() > 0) {
        std::vector<ExprRef> parts = {makePart("Columns", entriesOf(value->part(1)))};
        if (value->length() > 1)
            parts.push_back(makePart("Rows", entriesOf(value->part(2))));
        return MakeListExpr(std::span(parts));
    }
    if (single == Single::Items)
        return MakeListExpr(makePart("Items", MakeListExpr(MakeListExpr(ExprRef(value)))));
    if (single == Single::Table && !isNamed(value, "All"))
        return MakeListExpr(
            makePart("ItemsIndexed",
                     MakeListExpr(MakeRuleExpr(ParseStringToExpr("{{1, -1}, {1, -1}}"), ExprRef(value)))));
    if (single == Single::Columns)
        return MakeListExpr(makePart("Columns", entriesOf(value)));
    return MakeListExpr(makePart("Columns", entriesOf(value)), makePart("Rows", entriesOf(value)));
}

}

ExprRef WithTableOptions(ExprRef const& box)
{
    std::vector<ExprRef> arguments = ArgumentsOf(box.get());
    for (ExprRef& argument : arguments) {
        const auto row = std::ranges::find(tableOptions, NameOfOption(argument.get()),
                                           [](auto const& option) { return option.name; });
        if (row != std::end(tableOptions))
            argument =
                MakeRuleExpr(MakeSymbolExpr(row->ofBox), specificationOf(argument->part(2), row->single));
    }
    return MakeFunctionExpr(box->head(), std::span(arguments));
}

std::vector<std::string_view> TableOptionNames()
{
    std::vector<std::string_view> names;
    std::ranges::transform(tableOptions, std::back_inserter(names), [](auto const& row) { return row.name; });
    return names;
}
