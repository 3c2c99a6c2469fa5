// The measures of the font in force, as values that expressions ask for.
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/FrontEndValues.h"

namespace {

template <FixCoord (*measure)(NoteFontMetrics const& metrics)>
ExprRef fontValue(ExprObject const*, FullFormEvaluationData& data)
{
    const sCellStyle* const style = GetOptionObjects().styleInForce(data, nullptr);
    sNoteFont* const font = style && style->font ? style->font : GetDefaultNoteFont();
    return MakeRealExpr(FixCoordToPoints(measure(GetNoteFontMetrics(font))));
}

template <FixCoord NoteFontMetrics::*field>
FixCoord fieldOf(NoteFontMetrics const& metrics)
{
    return metrics.*field;
}

FixCoord lineHeightOf(NoteFontMetrics const& metrics)
{
    return metrics.lineHeight();
}

constexpr struct
{
    const char* name;
    FrontEndValueGetter getter;
} FontValues[] = {
    {"FontMWidth", fontValue<fieldOf<&NoteFontMetrics::emWidth>>},
    {"FontNWidth", fontValue<fieldOf<&NoteFontMetrics::emWidth>>},
    {"FontXHeight", fontValue<fieldOf<&NoteFontMetrics::xHeight>>},
    {"FontAxisOffset", fontValue<fieldOf<&NoteFontMetrics::axisOffset>>},
    {"FontDescenderDepth", fontValue<fieldOf<&NoteFontMetrics::descenderDepth>>},
    {"FontAscenderHeight", fontValue<fieldOf<&NoteFontMetrics::digitHeight>>},
    {"FontCapHeight", fontValue<fieldOf<&NoteFontMetrics::digitHeight>>},
    {"FontLowercaseAscenderHeight", fontValue<fieldOf<&NoteFontMetrics::lowercaseAscenderHeight>>},
    {"FontThickness", fontValue<fieldOf<&NoteFontMetrics::thickness>>},
    {"FontLineHeight", fontValue<lineHeightOf>},
};

}

void RegisterFontValues()
{
    for (auto const& [name, getter] : FontValues)
        RegisterFrontEndValue(name, getter);
}
