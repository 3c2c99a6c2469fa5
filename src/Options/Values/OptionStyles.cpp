#include "Options/Values/OptionStyles.h"

#include "Expressions/BuiltinSymbols.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/KeptOptionStyles.h"

#include <algorithm>

namespace {

const NamedStyles noStyles;
NamedStyles const* namedStyles = &noStyles;
DirectiveReader directiveReader = nullptr;
bool areStylesLight = false;

}

void SetNamedStyles(NamedStyles const* styles)
{
    namedStyles = styles ? styles : &noStyles;
}

bool HasStylesForDarkPages(Notebook* notebook)
{
    return namedStyles->areForDarkPages(notebook);
}

LightStylesScope::LightStylesScope(bool isOn) : setting(areStylesLight, isOn)
{}

bool LightStylesScope::isActive()
{
    return areStylesLight;
}

CellStyle* GetNamedCellStyle(NamedStyleRequest const& request)
{
    return namedStyles->getNamedCellStyle(request);
}

void SetDirectiveReader(DirectiveReader reader)
{
    directiveReader = reader;
}

bool AddDirectiveToStyle(ExprObject const* directive, CellStyle*& style)
{
    return directiveReader && directiveReader(directive, style);
}

void ForgetOptionStyles()
{
    ++KeptOptionStyles::epoch;
}

namespace {

class StyleSpeller
{
public:
    explicit StyleSpeller(Notebook* notebook) : notebook(notebook) {}

    // Lays what the expression says over `style`, which is null until something was said.
    void add(ExprObject const* expression, CellStyle*& style, int depth = 0)
    {
        constexpr int mostDepth = 64;
        if (depth > mostDepth)
            return;
        if (expression->isString()) {
            addNamed(expression->text(), style);
        } else if (expression->isList() || expression->isCallOf(Symbol::Directive)) {
            for (int i = 1; i <= expression->length(); ++i)
                add(expression->part(i), style, depth + 1);
        } else if (!expression->isSymbol() || RuleMeantBy(expression)) {
            if (!style)
                style = CellStyleWithNothingSet(GetBaseCellStyle());
            style = StyleWithRule(style, expression, notebook);
        }
    }

private:
    void addNamed(char const* name, CellStyle*& style)
    {
        if (CellStyle* const named = GetNamedCellStyle({notebook, name}))
            style = style ? MergeCellStyleValues(style, named) : named;
    }

    Notebook* const notebook;
};

ExprObject const* partForSide(ExprObject const* value, int side)
{
    const bool isUpright = side % 2 == 1, isAtEnd = side >= 2;
    if (!value->isListOf(2))
        return value->part(std::min(side + 1, value->length()));
    const bool isOfPairs = value->part(1)->isListOf(2) && value->part(2)->isListOf(2);
    return isOfPairs ? value->part(isUpright ? 1 : 2)->part(isAtEnd ? 2 : 1) : value->part(isUpright ? 2 : 1);
}

// A list without rules has a style for each axis or side; the last serves those that are left.
ExprObject const* partFor(ExprObject const* value, int index)
{
    if (index == WholeStyleValue || !value->isList() || value->length() < 2)
        return value;
    for (int i = 1; i <= value->length(); ++i)
        if (value->part(i)->isRule())
            return value;
    if (index >= FrameSideStyle)
        return partForSide(value, index - FrameSideStyle);
    return value->part(std::min(index + 1, value->length()));
}

}

CellStyle* StyleFromExpr(ExprObject const* expression, Notebook* notebook, CellStyle* defaultStyle)
{
    CellStyle* style = nullptr;
    if (expression)
        StyleSpeller(notebook).add(expression, style);
    return style ? style : defaultStyle;
}

CellStyle* StyleFromOptionValue(OptionValue const* value, Notebook* notebook, CellStyle* defaultStyle,
                                int index)
{
    if (!value || !value->value())
        return defaultStyle;
    if (!notebook)
        notebook = Place::current().notebook;
    CellStyle* const style =
        KeptOptionStyles::of(value).get(index, namedStyles->definitionsFor(notebook), [&] {
            return StyleFromExpr(partFor(value->value(), index), notebook);
        });
    return style ? style : defaultStyle;
}
