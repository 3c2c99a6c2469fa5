#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"
#include "Platform/MacWindow.h"

void MacDialog::cancel()
{
    setVisible(false);
}

void MacDialog::closeRequested()
{
    cancel();
}

// Behind a question nothing else happens.
bool MacDialog::doCommand(MenuCommandRecord const& record)
{
    if (record.command == NMenuCommand::Close) {
        closeRequested();
        return true;
    }
    return modality() == WindowModality::None && DoMenuCommand(this, record);
}
