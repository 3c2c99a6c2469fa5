#include "Platform/Dialogs/ErrorsDialog.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Time1900.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Application.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Resources/TextResources.h"

namespace {

constexpr double Minute = 60;

namespace Item = ErrorsItem; // all four dialogs have these
static_assert(int(Item::Message) == int(StartupErrorItem::Message) &&
              int(Item::Message) == int(StartupMessagesItem::Message));

DialogID dialogForReport(bool modal)
{
    if (IsStartupComplete())
        return modal ? DialogID::ModalErrors : DialogID::Errors;
    return GetLastError().kind == MessageKind::Error ? DialogID::StartupError : DialogID::StartupMessages;
}

// Empty for one that has just been made.
String ageOfReport(ErrorRecord const& record)
{
    const int minutes = int((GetSteadyTime1900() - record.time) / Minute);
    if (minutes < 2 || record.number == 0 || !AreTextResourcesLoaded())
        return {};
    return String(GetTextResourceString(TextResource::reportAgeBefore) + std::to_string(minutes) +
                  GetTextResourceString(TextResource::reportAgeAfter));
}

class ErrorsDialog final : public ItemDialog
{
public:
    explicit ErrorsDialog(DialogID id) : ItemDialog(id)
    {
        if (MainLoop* const loop = GetMainLoop()) {
            clock_ = loop->makeTimer([this] { fill(); });
            clock_->start(Minute, true);
        }
    }

    void fill()
    {
        if (isDialogAtWork())
            return; // what is reported now is told there
        ErrorRecord const& record = GetPendingError();
        number_ = record.number;
        DesktopControl& message = item(Item::Message);
        const String before = message.text(), now(record.text);
        if (now != before) {
            message.setText(now);
            // The user looks for what has come since, from its beginning on.
            const String last(GetLastError().text);
            const bool isBelow = !before.isEmpty() && now.view().ends_with(last);
            for (const int place : {now.length(), isBelow ? now.length() - last.length() : 0})
                message.selectText(place, place);
        }
        const String age = ageOfReport(record);
        item(Item::Age).setText(age);
        setItemVisible(Item::Age, !age.isEmpty());
    }

    bool tells(MessageNumber number) const { return number_ == number; }

protected:
    bool fillItems(bool) override
    {
        fill();
        ClearErrorDialogState();
        return true;
    }

    bool itemUsed(int item, bool) override
    {
        const bool isQuit = (dialogID() == DialogID::StartupError && item == StartupErrorItem::Quit) ||
                            (dialogID() == DialogID::StartupMessages && item == StartupMessagesItem::Quit);
        if (const auto quit = Application::shared().handlers().quit; isQuit && quit)
            quit();
        return item != Item::Message && item != Item::Age;
    }

private:
    std::unique_ptr<MainLoop::Timer> clock_;
    MessageNumber number_ = 0; // none for several
};

std::vector<ErrorsDialog*> openDialogs()
{
    std::vector<ErrorsDialog*> open;
    for (const DialogID id : {DialogID::Errors, DialogID::ModalErrors})
        if (auto* const dialog = dynamic_cast<ErrorsDialog*>(FindDialogWindow(id)))
            open.push_back(dialog);
    return open;
}

}

void OpenErrorsDialog(bool modal)
{
    if (ItemDialog::tellDialogAtWork(String(GetPendingError().text)))
        return;
    const DialogID id = dialogForReport(modal);
    ItemDialog::Request request;
    request.isShown = !modal;
    request.takesKeyboard = false;
    if (id == DialogID::Errors)
        request.geometry.margins = StyleOption::ErrorsDialogSettingsWindowMargins;
    ItemDialog* const dialog = ItemDialog::create(CountedRef<ErrorsDialog>::make(id), request);
    if (dialog && modal)
        dialog->runModal();
}

bool IsErrorsDialogOpen()
{
    return !openDialogs().empty();
}

void RefreshErrorsDialog()
{
    for (ErrorsDialog* const dialog : openDialogs())
        dialog->fill();
}

void WithdrawReport(MessageNumber number)
{
    auto* const dialog = dynamic_cast<ErrorsDialog*>(FindDialogWindow(DialogID::Errors));
    if (dialog && dialog->tells(number))
        dialog->close();
}
