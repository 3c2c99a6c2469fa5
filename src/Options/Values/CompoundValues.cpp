#include "Options/Values/CompoundValues.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"

#include <algorithm>
#include <cstring>

namespace {

ExprRef listOf(FloatIterator const& range)
{
    return range.isNested ? range.values->part(1) : range.values;
}

// Of a list of {value, width} pairs each value has a stretch of its own.
bool hasWidths(FloatIterator const& range)
{
    return range.values && range.step == 0;
}

bool isSameValue(ExprObject const* a, ExprObject const* b)
{
    if (a == b)
        return true;
    return a->isNumber() && b->isNumber() && a->realValue() == b->realValue();
}

}

double FloatIteratorNumericValue(FloatIterator const& range, ExprObject const* value)
{
    if (!value)
        return range.minimum;
    if (!range.values)
        return value->fitsMachineNumber() ? value->realValue() : range.minimum;

    const ExprRef list = listOf(range);
    const bool isByWidth = hasWidths(range);
    const int count = list->length();
    double before = 0;
    for (int i = 1; i <= count; ++i) {
        ExprObject const* const element = list->part(i);
        if (isSameValue(isByWidth ? element->part(1) : element, value)) {
            if (!isByWidth)
                return i - 1;
            const double share = count > 1 ? (i - 1.0) / (count - 1) : 0;
            return before + share * element->partReal(2);
        }
        if (isByWidth)
            before += element->partReal(2);
    }
    return range.minimum;
}

ExprRef FloatIteratorValueExpr(FloatIterator const& range, double number)
{
    if (!range.values)
        return MakeCoordinateExpr(number, range.isInteger &&
                                              (range.isExact || range.maximum == OptionCode::Infinity));

    const ExprRef list = listOf(range);
    const int count = list->length();
    if (!hasWidths(range))
        return list->part(int(std::clamp(number + 1.5, 1.0, double(count))));
    double reached = 0;
    for (int i = 1; i <= count; ++i) {
        reached += list->partReal(i, 2);
        if (reached >= number)
            return list->part(i, 1);
    }
    return list->part(count, 1);
}

FloatPoint ResolveAlignment(ExprObject const* alignment, FloatPoint automatic)
{
    const auto clamped = [](double value) { return std::clamp(value, -1.0, 1.0); };
    struct Side
    {
        char const* name;
        double value;
        bool isVertical;
    };
    static constexpr Side sides[] = {
        {"Left", -1, false}, {"Right", 1, false}, {"Bottom", -1, true}, {"Top", 1, true}};

    const auto resolveWord = [&](ExprObject const* word) {
        FloatPoint result = automatic;
        const std::string_view name = word->text();
        if (name == "Automatic" || name == "Null")
            return result;
        for (Side const& side : sides) {
            if (name == side.name) {
                (side.isVertical ? result.y : result.x) = side.value;
                return result;
            }
        }
        return FloatPoint{0, 0};
    };
    FloatPoint result = automatic;
    if (alignment && alignment->isSymbolOrString()) {
        result = resolveWord(alignment);
    } else if (alignment && alignment->isListOf(2)) {
        ExprObject const* const x = alignment->part(1);
        ExprObject const* const y = alignment->part(2);
        if (x->isSymbolOrString())
            result.x = resolveWord(x).x;
        else if (x->fitsMachineNumber())
            result.x = x->realValue();
        if (y->isSymbolOrString())
            result.y = resolveWord(y).y;
        else if (y->fitsMachineNumber())
            result.y = y->realValue();
    } else if (alignment && alignment->fitsMachineNumber()) {
        result.x = alignment->realValue();
    }
    return {clamped(result.x), clamped(result.y)};
}
