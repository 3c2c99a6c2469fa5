#include "Expressions/ErrorMessages.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/SymbolContexts.h"

ErrorMessage MakeErrorMessage(ExprRef expression, int number)
{
    const ExprRef contexts = MakeListExpr(GetFrontEndServices().cellContext());
    return {StripContextsInExpression(expression.get(), contexts.get()), number};
}

ErrorMessage MakeConsoleMessage(MessageNumber number, MessageArguments arguments)
{
    return MakeErrorMessage(MakeStringExprFromUnicode(ConsoleMessageText(number, arguments)), number);
}

ExprObject const* MessageContent(ExprObject const* message)
{
    return message->isCallOf(Symbol::BoxData) && message->length() > 0 ? message->part(1) : message;
}

ExprRef ErrorListToMessageCellExpr(std::span<ErrorMessage const> messages)
{
    constexpr std::size_t mostShown = 10;
    if (messages.empty())
        return nullptr;
    std::vector<ExprRef> content;
    for (ErrorMessage const& message : messages.first(std::min(messages.size(), mostShown))) {
        if (!content.empty())
            content.push_back(SharedExprs().newlineString);
        content.push_back(MessageContent(message.expression.get()));
    }
    if (messages.size() > mostShown) {
        content.push_back(SharedExprs().newlineString);
        content.push_back(SharedExprs().ellipsisString);
    }
    // What a message quotes is seen to be no words of its own.
    return MakeFunctionExpr(Symbol::Cell, MakeFunctionExpr(Symbol::BoxData, MakeListExpr(std::span(content))),
                            SharedExprs().outputString,
                            MakeRuleExpr(Symbol::Background, MakeRGBColorExpr(0.87, 0.66, 0.89)),
                            MakeRuleExpr(MakeSymbolExpr("ShowStringCharacters"), Symbol::True));
}

ExprRef ErrorListToExpr(std::span<ErrorMessage const> messages)
{
    if (messages.empty())
        return nullptr;
    std::vector<ExprRef> pairs;
    for (ErrorMessage const& message : messages)
        pairs.push_back(MakeListExpr(MakeIntegerExpr(message.number), message.expression));
    return MakeListExpr(std::span(pairs));
}

ErrorList ErrorListFromExpr(ExprObject const* expression)
{
    ErrorList messages;
    for (int i = 1; expression && i <= expression->length(); ++i)
        if (ExprObject const* const pair = expression->part(i); pair->isListOf(2))
            messages.push_back(MakeErrorMessage(pair->part(2), pair->partInteger(1)));
    return messages;
}
