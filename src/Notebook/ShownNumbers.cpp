#include "Notebook/ShownNumbers.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/NamedFiles.h"
#include "Files/WriteCell.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/CellTags.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

using Row = std::vector<ExprRef>;

// The number with those before it, where a label shows them in a row that ends with it.
Row numbersInLabel(ExprRef const& last, ExprObject const* label)
{
    Row row;
    for (int i = 1; label->isCall() && i <= label->length(); ++i) {
        const ExprRef part(label->part(i));
        const bool isNumber = part->isCallOf("CounterBox", 1);
        if (isNumber || (part->isString() && !row.empty()))
            row.push_back(part);
        else
            row.clear();
        if (part == last)
            return row;
        if (Row inside = numbersInLabel(last, part.get()); !inside.empty())
            return inside;
    }
    return {};
}

Row numberWithTag(Cell const& cell, std::string const& tag)
{
    const ExprRef counter = CounterOfCell(cell);
    return counter ? NumberAsShown(&cell, counter, MakeStringExpr(tag)) : Row();
}

// Parts of a text that look different stand in a box for that.
bool isStyled(ExprObject const& part)
{
    return part.hasHead("StyleBox") && part.length() > 0;
}

ExprRef withoutLook(ExprRef const& part)
{
    return isStyled(*part) ? withoutLook(part->part(1)) : part;
}

ExprRef withLookOf(ExprRef const& model, ExprRef const& part)
{
    return isStyled(*model) ? ExprReplacePart(model, 1, withLookOf(model->part(1), part)) : part;
}

// One row of boxes in the place of another, among the parts of a text or alone in it.
class RowChange
{
public:
    RowChange(Row const& before, Row const& now) : before(before), now(now) {}

    ExprRef in(ExprObject const* expression) const
    {
        if (!HasArguments(expression) || expression->isPackedArray())
            return ExprRef(expression);
        if (expression->isList())
            return MakeListExpr(std::span<ExprRef const>(among(ArgumentsOf(expression))));
        if (!expression->isCallOf("TextData", 1) || expression->part(1)->isList())
            return ExprMapParts(expression, [this](ExprObject const* part) { return in(part); });
        const Row parts = among({ExprRef(expression->part(1))});
        return MakeFunctionExpr(
            "TextData", parts.size() == 1 ? parts.front() : MakeListExpr(std::span<ExprRef const>(parts)));
    }

private:
    Row among(Row const& parts) const
    {
        Row changed;
        for (auto part = parts.begin(); part != parts.end();) {
            const auto isBox = [](ExprRef const& one, ExprRef const& box) { return withoutLook(one) == box; };
            const bool isHere =
                std::size_t(parts.end() - part) >= before.size() &&
                std::equal(before.begin(), before.end(), part,
                           [&](ExprRef const& box, ExprRef const& one) { return isBox(one, box); });
            if (!isHere) {
                changed.push_back(in((part++)->get()));
                continue;
            }
            for (ExprRef const& box : now)
                changed.push_back(withLookOf(*part, box));
            part += std::ptrdiff_t(before.size());
        }
        return changed;
    }

    Row const &before, &now;
};

}

ExprRef CounterOfCell(Cell const& cell)
{
    ExprObject const* counted = GetCellStyleExpr(cell.style(), StyleOption::CounterIncrements);
    while (counted->isList() && counted->length() > 0)
        counted = counted->part(1);
    return counted->isString() ? ExprRef(counted) : ExprRef();
}

std::vector<ExprRef> NumberAsShown(Cell const* cell, ExprRef const& counter, ExprRef const& place)
{
    const ExprRef number = MakeFunctionExpr("CounterBox", counter);
    Row row;
    for (const StyleOption label : {StyleOption::CellDingbat, StyleOption::CellFrameLabels})
        if (cell && row.empty())
            row = numbersInLabel(number, GetCellStyleExpr(cell->style(), label));
    if (row.empty())
        row.push_back(number);
    for (ExprRef& box : row)
        if (place && !box->isString())
            box = MakeFunctionExpr("CounterBox", ExprRef(box->part(1)), place);
    return row;
}

ReferredNumbers::ReferredNumbers(std::vector<Cell*> const& cells)
{
    for (Cell* const cell : cells)
        for (std::string const& tag : cell->tags)
            if (FindTaggedCell(cell->notebook(), tag) == cell)
                tagged.push_back({*cell, tag, numberWithTag(*cell, tag)});
}

void ReferredNumbers::follow(Notebook& notebook, CellListEdit& edit) const
{
    std::map<std::string, std::pair<Row, Row>> changes;
    for (auto const& [cell, tag, before] : tagged)
        if (Row now = cell ? numberWithTag(*cell, tag) : Row();
            !now.empty() && !before.empty() && now != before)
            changes[tag] = {before, std::move(now)};
    if (changes.empty())
        return;
    for (Cell& cell : notebook.cells) {
        const std::string text = cell.textForm ? std::string() : WriteCellText(cell);
        ExprRef written;
        for (std::string const& tag : TagsReferredTo(text))
            if (auto const change = changes.find(tag); change != changes.end()) {
                if (!written)
                    written = ParseStringToExpr(text)->part(1);
                written = RowChange(change->second.first, change->second.second).in(written.get());
            }
        if (written)
            edit.setContent(cell, written.get());
    }
}
