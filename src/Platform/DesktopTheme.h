// What the desktop says about looks and patience: fonts of menus and labels, delays, colours, screens.
#pragma once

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

// In seconds.
double GetTooltipDelay();
// For how long a caret shows, and then does not; 0 when it shall not blink.
double GetCaretBlinkTime();

// What was measured for the usual letters, and larger where the user has chosen larger ones.
int GrowWithLetters(int length);

// Gives the desktop's colours and the screens to the options, now and whenever they change.
void FollowDesktopTheme();
