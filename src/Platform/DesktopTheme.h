// What the desktop says about looks and patience: fonts of menus and labels, delays, colours, screens.
#pragma once

#include <string>

enum class SystemFontType
{
    System = 0, // menus, buttons
    Label = 1,
    SmallLabel = 2
};

enum class SystemFontSize
{
    Regular = 0,
    Tiny = 2,
    Small = 3,
    Large = 5
};

// In 1/16 point.
int FEGetSystemFontSize(SystemFontType type, SystemFontSize size = SystemFontSize::Regular);
std::string FEGetSystemFontFamily(SystemFontType type);

// In seconds.
double FEGetSystemTooltipDelay();
// For how long a caret shows, and then does not; 0 when it shall not blink.
double FEGetSystemCaretTime();

// Whether keys or mouse buttons wait to be handled.
bool FEUserInputPending();

// Gives the desktop's colours and the screens to the options, now and whenever they change.
void FollowDesktopTheme();
