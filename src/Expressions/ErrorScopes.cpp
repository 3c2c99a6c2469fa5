#include "Expressions/ErrorScopes.h"

#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/NoLoopScope.h"

namespace {

ErrorReceiver* innermostReceiver = nullptr;
bool hasObject = false;
MessageCellWriter messageCellWriter = nullptr;

}

ErrorScope::ErrorScope(ErrorReceiver* receiver) : outerReceiver(innermostReceiver), outerHasObject(hasObject)
{
    innermostReceiver = receiver;
    hasObject = hasObject || receiver;
}

ErrorScope::~ErrorScope()
{
    innermostReceiver = outerReceiver;
    hasObject = outerHasObject;
}

bool IsInErrorScope()
{
    return hasObject;
}

void DispatchErrorMessage(ErrorMessage const& message)
{
    if (innermostReceiver)
        return innermostReceiver->receiveError(message);
    ExprObject const* const expression = message.expression.get();
    if (expression->isString() || !InsertMessageCell(MessageContent(expression), false))
        ReportConsoleError(ExprToUnicode(expression), message.number);
}

bool InsertMessageCell(ExprRef message, bool withTime)
{
    if (!messageCellWriter)
        return false;
    NoLoopScope::afterwards([message = std::move(message), withTime] {
        if (messageCellWriter)
            messageCellWriter(message, withTime);
    });
    return true;
}

void SetMessageCellWriter(MessageCellWriter writer)
{
    messageCellWriter = writer;
}
