// Questions with up to three buttons.
#pragma once

#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Options/CommandTable.h"
#include "Platform/Dialogs/DialogItems.h"

#include <optional>

class DesktopWindow;

// Their titles are the texts AlertButton1 to AlertButton15.
enum class AlertButton
{
    None = 0,
    OK = 1,
    Cancel = 2,
    YesByDefault = 3,
    No = 4,
    DontShowAgain = 5,
    Save = 6,
    Yes = 7,
    ReviewChanges = 8,
    DiscardChanges = 9,
    Stop = 10,
    Continue = 11,
    LeaveUnchanged = 12,
    Help = 13,
    Quit = 14,
    ContinueStart = 15
};

enum class AlertIcon
{
    Application = 0,
    Caution = 1,
    Note = 2,
    Stop = 3
};

//     const DesktopAlert question{.message = text, .defaultButton = AlertButton::Save,
//                             .cancelButton = AlertButton::Cancel};
//     if (question.run() == AlertButton::Save)
struct DesktopAlert
{
    String message;
    String explanation{};
    // Written by others, perhaps to deceive: all of it can be seen, and the buttons stay in view.
    String quoted{};
    AlertButton defaultButton = AlertButton::OK;
    AlertButton cancelButton = AlertButton::None;
    AlertButton otherButton = AlertButton::None;
    DesktopWindow* parent = nullptr; // what it is about: that comes to the front, and is blocked
    bool blocksAll = false;          // the others, too
    AlertIcon icon = AlertIcon::Caution;
    std::optional<DialogID> help{}; // adds a button that opens the dialog's topic

    // Waits for the answer. Escape and the close box are the cancel button, or the default one without it.
    // Where nobody can answer, that is the answer, so that nothing is lost; standard error tells of it.
    AlertButton run() const;
};

// What is asked before something happens, until the user turns it off.
struct Warning
{
    StyleOption option{}; // whether it is still asked
    bool isSkipped = false;
    DesktopWindow* parent = nullptr;
};
// YesByDefault, also when the warning is turned off; DontShowAgain turns it off; or No.
AlertButton AskWarning(Warning const& warning, std::u16string_view message, std::u16string_view explanation);
// Yes loses something that nobody can bring back, so Return, which may have been meant for the text, says No.
bool AgreesToLoss(DesktopWindow* parent, String const& question);

// The numbered text with its arguments, as people read it.
String FormatAlertText(TextResource text, MessageArguments arguments);

// Yes or no, in texts of the resources.
template <class... Arguments>
bool AskYesOrNo(TextResource message, TextResource explanation, Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    return AskWarning({}, FormatAlertText(message, MessageArguments(list, sizeof...(arguments))),
                      FormatAlertText(explanation, {})) == AlertButton::YesByDefault;
}
template <class... Arguments>
AlertButton AskYesOrNo(Warning const& warning, TextResource message, TextResource explanation,
                       Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    return AskWarning(warning, FormatAlertText(message, MessageArguments(list, sizeof...(arguments))),
                      FormatAlertText(explanation, {}));
}
