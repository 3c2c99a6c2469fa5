#include "Graphics/GraphicsMessages.h"

#include "Expressions/WriteExpr.h"
#include "Foundation/NString.h"

void ReportAboutExpression(MessageNumber message, ExprObject const* expression)
{
    char text[256];
    ReportErrorToKernel(message, NString(ExprToStringWithContexts(expression, text, sizeof text)).toUTF8());
}
