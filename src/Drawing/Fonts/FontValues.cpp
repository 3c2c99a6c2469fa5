// The measures of the font in force, as values that expressions ask for.
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/FrontEndValues.h"

namespace {

template <FixCoord (*measure)(FontMetrics const& metrics)>
ExprRef fontValue(ExprObject const*, EvaluationData& data)
{
    const CellStyle* const style = GetOptionObjects().styleInForce(data, nullptr);
    Font* const font = style && style->font ? style->font : GetDefaultFont();
    return MakeRealExpr(FixCoordToPoints(measure(GetFontMetrics(font))));
}

template <FixCoord FontMetrics::*field>
FixCoord fieldOf(FontMetrics const& metrics)
{
    return metrics.*field;
}

FixCoord lineHeightOf(FontMetrics const& metrics)
{
    return metrics.lineHeight();
}

constexpr struct
{
    const char* name;
    FrontEndValueGetter getter;
} FontValues[] = {
    {"FontMWidth", fontValue<fieldOf<&FontMetrics::emWidth>>},
    {"FontNWidth", fontValue<fieldOf<&FontMetrics::emWidth>>},
    {"FontXHeight", fontValue<fieldOf<&FontMetrics::xHeight>>},
    {"FontAxisOffset", fontValue<fieldOf<&FontMetrics::axisOffset>>},
    {"FontDescenderDepth", fontValue<fieldOf<&FontMetrics::descenderDepth>>},
    {"FontAscenderHeight", fontValue<fieldOf<&FontMetrics::digitHeight>>},
    {"FontCapHeight", fontValue<fieldOf<&FontMetrics::digitHeight>>},
    {"FontLowercaseAscenderHeight", fontValue<fieldOf<&FontMetrics::lowercaseAscenderHeight>>},
    {"FontThickness", fontValue<fieldOf<&FontMetrics::thickness>>},
    {"FontLineHeight", fontValue<lineHeightOf>},
};

}

void RegisterFontValues()
{
    for (auto const& [name, getter] : FontValues)
        RegisterFrontEndValue(name, getter);
}
