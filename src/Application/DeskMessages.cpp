#include "Application/DeskMessages.h"

#include "Foundation/Everlasting.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/EducationalDialog.h"
#include "Platform/Dialogs/ErrorsDialog.h"
#include "Platform/EventLoop.h"
#include "Platform/EventUtilities.h"
#include "Resources/ResourceMessageServices.h"

#include <cstdio>

namespace {

class DeskMessages final : public ResourceMessageServices
{
    bool isNestedModalLoop() const override { return IsNestedModalLoop(); }
    void writeToConsole(String const& text) const override
    {
        std::fprintf(stderr, "%s\n", ToUTF8(text.view()).c_str());
    }
    void beep() const override { Beep(); }
    void explainBeep() const override
    {
        static bool isExplained = false;
        EducationalDialog(DialogID::ExplainBeep, StyleOption::MessageOptionsExplainBeepHelp, &isExplained);
    }
    void runErrorsDialog(bool isModal) const override { OpenErrorsDialog(isModal); }
    bool isErrorsDialogOpen() const override { return IsErrorsDialogOpen(); }
    void refreshErrorsDialog() const override { RefreshErrorsDialog(); }
};

}

void ConnectMessages()
{
    static Everlasting<DeskMessages> deskMessages;
    SetMessageServices(&*deskMessages);
}
