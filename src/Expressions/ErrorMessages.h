// Messages about an object as expressions: how they are made, shown and kept.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Errors/Messages.h"

#include <vector>

// A message as an expression, a string or box content, and its number.
struct ErrorMessage
{
    ExprRef expression;
    int number = 0;

    friend bool operator==(ErrorMessage const&, ErrorMessage const&) = default;
};
using ErrorList = std::vector<ErrorMessage>;

// The message of an expression, without the context that belongs to the current cell alone.
ErrorMessage MakeErrorMessage(ExprRef expression, int number);
ErrorMessage MakeConsoleMessage(MessageNumber number, MessageArguments arguments);
template <class... Arguments>
ErrorMessage MakeConsoleMessage(MessageNumber number, Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    return MakeConsoleMessage(number, MessageArguments(list, sizeof...(arguments)));
}

// Box content without the BoxData around it.
ExprObject const* MessageContent(ExprObject const* message);
// The cell that shows the messages, at most ten of them; null for none.
ExprRef ErrorListToMessageCellExpr(std::span<ErrorMessage const> messages);
// {{number, message}, …}; null for none.
ExprRef ErrorListToExpr(std::span<ErrorMessage const> messages);
ErrorList ErrorListFromExpr(ExprObject const* expression);
