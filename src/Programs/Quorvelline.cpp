// program quorvelline on desk
#include "Application/Startup.h"

int main(int argumentCount, char** arguments)
{
    return RunProgram(argumentCount, arguments);
}
