// Questions with up to three buttons.
#pragma once

#include "Foundation/Errors/Messages.h"
#include "Foundation/NString.h"
#include "Options/CommandTable.h"
#include "Platform/Dialogs/DialogItems.h"

#include <optional>

class MacWindow;

// Their titles are the texts AlertButton1 to AlertButton15.
enum class NoteDialogButton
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

enum class NoteDialogIconType
{
    Application = 0,
    Caution = 1,
    Note = 2,
    Stop = 3
};

//     const MacAlert question{.message = text, .defaultButton = NoteDialogButton::Save,
//                             .cancelButton = NoteDialogButton::Cancel};
//     if (question.run() == NoteDialogButton::Save)
struct MacAlert
{
    NString message;
    NString explanation{};
    // Written by others, perhaps to deceive: all of it can be seen, and the buttons stay in view.
    NString quoted{};
    NoteDialogButton defaultButton = NoteDialogButton::OK;
    NoteDialogButton cancelButton = NoteDialogButton::None;
    NoteDialogButton otherButton = NoteDialogButton::None;
    MacWindow* parent = nullptr; // what it is about: that comes to the front, and is blocked
    bool blocksAll = false;      // the others, too
    NoteDialogIconType icon = NoteDialogIconType::Caution;
    std::optional<DialogID> help{}; // adds a button that opens the dialog's topic

    // Waits for the answer. Escape and the close box are the cancel button, or the default one without it.
    // Where nobody can answer, that is the answer, so that nothing is lost; standard error tells of it.
    NoteDialogButton run() const;
};

// What is asked before something happens, until the user turns it off.
struct Warning
{
    CellStyleCommand option{}; // whether it is still asked
    bool isSkipped = false;
    MacWindow* parent = nullptr;
};
// YesByDefault, also when the warning is turned off; DontShowAgain turns it off; or No.
NoteDialogButton AskWarning(Warning const& warning, std::u16string_view message,
                            std::u16string_view explanation);
// Yes loses something that nobody can bring back, so Return, which may have been meant for the text, says No.
bool AgreesToLoss(MacWindow* parent, NString const& question);

// The numbered text with its arguments, as people read it.
NString FormatAlertText(TextResource text, MessageArguments arguments);

// Yes or no, in texts of the resources.
template <class... Arguments>
bool zAlert(TextResource message, TextResource explanation, Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    return AskWarning({}, FormatAlertText(message, MessageArguments(list, sizeof...(arguments))),
                      FormatAlertText(explanation, {})) == NoteDialogButton::YesByDefault;
}
template <class... Arguments>
NoteDialogButton zAlert(Warning const& warning, TextResource message, TextResource explanation,
                        Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    return AskWarning(warning, FormatAlertText(message, MessageArguments(list, sizeof...(arguments))),
                      FormatAlertText(explanation, {}));
}
