#include "Expressions/SymbolContexts.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"

char const* StripContextPrefix(ExprObject const* contextPath, char const* name)
{
    if (!contextPath || !name)
        return name;
    const std::string_view text = name;
    for (int i = 1; i <= contextPath->length(); ++i) {
        char const* const context = contextPath->text(i);
        // A name never loses all of itself, nor stands in another context afterwards.
        if (context && *context && text.starts_with(context) && text != context &&
            text.find('`', std::string_view(context).size()) == text.npos)
            return name + std::string_view(context).size();
    }
    return name;
}

ExprRef StripContextsInExpression(ExprObject const* expression, ExprObject const* contextPath)
{
    if (!expression || !contextPath || contextPath->length() == 0 || expression->isPackedArray())
        return expression;
    if (expression->isSymbol())
        return MakeSymbolExpr(StripContextPrefix(contextPath, expression->text()));
    return ExprMapParts(expression,
                        [=](ExprObject const* part) { return StripContextsInExpression(part, contextPath); });
}
