// What has been reported, and when it is shown. During start-up errors open the dialog at once, and start-up
// stops. Afterwards each report asks for an idle pass, which tells all that waits.
#pragma once

#include "Foundation/Errors/MessageServices.h"

#include <string>

struct AssertionFailure;

struct ErrorRecord
{
    MessageKind kind = MessageKind::None;
    MessageNumber number = 0; // none
    std::string text;         // link text
    MessageAction actions = MessageAction::None;
    double time = 0; // seconds since 1900
};
void RecordError(ErrorRecord record);

// The last report, and the one that waits to be shown: an error waits until then, whatever is reported after
// it. In the dialog several stand below each other.
ErrorRecord const& GetLastError();
ErrorRecord const& GetPendingError();

// Who tells himself what is reported while he works keeps it apart from what waits for the dialog or stands
// in it unread. What he has not told by the end waits there, too.
class ReportsApart
{
public:
    // With `isApart` false reports are again for everybody, within the work of another.
    explicit ReportsApart(bool isApart = true);
    ~ReportsApart();
    ReportsApart(ReportsApart const&) = delete;
    ReportsApart& operator=(ReportsApart const&) = delete;

private:
    ErrorRecord own;
    ErrorRecord* const before;
};

void InitErrorReporting();
void MarkStartupComplete();
bool IsStartupComplete();

bool IsErrorDialogPending(); // an error waits
bool IsErrorDialogActive();  // an error or a warning waits
void ClearErrorDialogState();
// Does what the user's settings say for the waiting record: a beep, the dialog.
void FlushErrorDialog(bool modal);
// On standard error where nobody sees dialogs.
void ShowErrorsDialog(bool modal);
// There something was told.
bool AreErrorsPrinted();
// The next report is not printed to the console.
void DisableNextConsoleEcho();
// A message that no object keeps, as text.
void ReportConsoleError(String const& text, MessageNumber number);
// A failed check. It is always reported, however often it fails.
void ReportInternalErrorMessage(AssertionFailure const& failure);

// Messages that repeat too often are not shown again. True: leave this one out. Without a text all of that
// number are one message.
bool MessageCountExceeded(MessageKind kind, MessageNumber number, std::string const& text = {});
void ResetMessageCounts();
// During an evaluation counts grow however long it takes.
void BeginMessageCountPause();
void EndMessageCountPause();
bool IsMessageCountPaused();
