#include "Graphics/InitGraphics.h"

#include "Expressions/ErrorScopes.h"
#include "Graphics/DirectiveReader.h"
#include "Options/Values/OptionReports.h"
#include "Options/Values/OptionStyles.h"

// The options read rules themselves.
static bool addDirective(ExprObject const* directive, CellStyle*& style)
{
    if (directive->hasHead("Rule") || directive->hasHead("RuleDelayed"))
        return false;
    ErrorList errors;
    const bool isRead = ReadDirective(directive, style, errors);
    for (ErrorMessage const& error : errors)
        DispatchErrorMessage(error);
    return isRead;
}

void InitGraphics()
{
    SetDirectiveReader(addDirective);
    SetDirectiveFormOfOption(DirectiveOfOption);
}
