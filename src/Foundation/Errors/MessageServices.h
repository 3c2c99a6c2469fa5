// What reports of problems ask of the floors above: the texts, the user's settings, and the places where
// messages are shown. Whoever can answer is set at start-up; until then messages are only recorded.
#pragma once

#include "Foundation/Errors/Messages.h"

#include <optional>
#include <string>

enum class MessageKind
{
    None = 0,
    Error = 1,
    Warning = 2,
    QuietWarning = 3, // recorded, never shown by itself
    Console = 4
};

// What follows a message; the user sets it for errors, warnings and console messages.
enum class MessageAction : int
{
    None = 0,
    Beep = 1,
    PrintToConsole = 2,
    PrintToNotebook = 4,
    DialogBox = 8,
    SeparateCells = 16,
    Unsuppressible = 32
};
constexpr MessageAction operator|(MessageAction a, MessageAction b)
{
    return MessageAction(int(a) | int(b));
}
constexpr bool operator&(MessageAction a, MessageAction b)
{
    return (int(a) & int(b)) != 0;
}

class MessageServices
{
public:
    virtual ~MessageServices() = default;

    // The text of a message as link text; nothing when there is none.
    virtual std::optional<std::string> text(MessageNumber) const { return {}; }

    // The options `MessageOptions` of the global style.
    virtual MessageAction actions(MessageKind) const { return MessageAction::None; }
    // How often one message is shown, and how many quiet seconds make it count anew; nothing for no limit.
    virtual std::optional<int> maxMessageCount() const { return {}; }
    virtual std::optional<double> messageCountResetTime() const { return {}; }

    // Whether an object is being worked on that keeps the messages about itself.
    virtual bool isInErrorScope() const { return false; }
    // Gives a console message to that object, or to ReportConsoleError when there is none.
    virtual void dispatchConsoleMessage(String const& text, MessageNumber number) const;

    // Whether a modal loop runs inside another one.
    virtual bool isNestedModalLoop() const { return false; }
    virtual void writeToConsole(String const&) const {}
    virtual void beep() const {}
    // Tells the user, once, what the beep means and where to read the message.
    virtual void explainBeep() const {}
    // The dialog shows the record of GetPendingError.
    virtual void runErrorsDialog(bool) const {}
    virtual bool isErrorsDialogOpen() const { return false; }
    // The record has changed while the dialog is open.
    virtual void refreshErrorsDialog() const {}
    // Lets the event loop look at what has changed.
    virtual void requestIdlePass() const {}
};

MessageServices const& GetMessageServices();
// Null goes back to the answers above. The object stays the caller's.
void SetMessageServices(const MessageServices* services);
