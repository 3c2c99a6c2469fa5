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

bool MacDialog::doCommand(MenuCommandRecord const& record)
{
    return DoMenuCommand(this, record);
}
