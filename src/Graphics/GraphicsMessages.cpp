#include "Graphics/GraphicsMessages.h"

#include "Expressions/WriteExpr.h"

void ReportAboutExpression(MessageNumber message, ExprObject const* expression)
{
    char text[256];
    ReportErrorToKernel(message, ExprToStringWithContexts(expression, text, sizeof text));
}
