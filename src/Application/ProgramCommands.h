// Commands for the program itself.
#pragma once

void InitProgramCommands();
