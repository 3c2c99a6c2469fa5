#include "Foundation/ShellState.h"

StartupDirectories& GetStartupDirectories()
{
    static StartupDirectories directories;
    return directories;
}
