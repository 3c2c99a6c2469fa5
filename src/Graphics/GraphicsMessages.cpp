#include "Graphics/GraphicsMessages.h"

#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"

void ReportAboutExpression(MessageNumber message, ExprObject const* expression)
{
    char text[256];
    ReportErrorOfObject(message, String(ExprToShortString(expression, text, sizeof text)).toUTF8());
}
