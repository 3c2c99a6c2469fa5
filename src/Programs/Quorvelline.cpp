// program quorvelline on desk
#include "Application/Startup.h"

int main(int argumentCount, char** arguments)
{
    EndProgram(RunProgram(argumentCount, arguments));
}
