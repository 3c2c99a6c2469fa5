// Messages about the object being worked on stay with that object. Whoever begins work on one installs a
// scope for it; every ReportErrorOfObject made meanwhile goes to the innermost scope, and without a scope to
// the console.
#pragma once

#include "Expressions/ErrorMessages.h"

// An object that keeps the messages about itself.
class ErrorReceiver
{
public:
    virtual void receiveError(ErrorMessage const& message) = 0;

protected:
    ~ErrorReceiver() = default;
};

// The scope of an object, for as long as this lives. With null, messages go to the console even inside outer
// scopes. Whoever makes it first removes the errors that the object has from earlier.
class ErrorScope
{
public:
    explicit ErrorScope(ErrorReceiver* receiver);
    ~ErrorScope();
    ErrorScope(ErrorScope const&) = delete;
    ErrorScope& operator=(ErrorScope const&) = delete;

private:
    ErrorReceiver* outerReceiver;
    bool outerHasObject;
};

// Whether work on any object is in progress: then no message is left out because there were too many.
bool IsInErrorScope();
void DispatchErrorMessage(ErrorMessage const& message);

// Puts a message, a cell or the content of one, into the Messages window, after the walk that may be under
// way; false when there is none.
bool InsertMessageCell(ExprRef message, bool withTime);
// Set at start-up by whoever has that window.
using MessageCellWriter = void (*)(ExprRef message, bool withTime);
void SetMessageCellWriter(MessageCellWriter writer);
