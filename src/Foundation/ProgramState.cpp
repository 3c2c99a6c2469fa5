#include "Foundation/ProgramState.h"

StartupDirectories& GetStartupDirectories()
{
    static StartupDirectories directories;
    return directories;
}
