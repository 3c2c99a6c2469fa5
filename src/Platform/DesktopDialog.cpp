#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"

void DesktopDialog::cancel()
{
    setVisible(false);
}

void DesktopDialog::closeRequested()
{
    cancel();
}

// Behind a question nothing else happens.
bool DesktopDialog::doCommand(CommandRecord const& record)
{
    if (record.command == CommandOrOption::Close) {
        closeRequested();
        return true;
    }
    return modality() == WindowModality::None && RunCommand(this, record);
}
