// Where messages are shown: in the errors dialog, on the console, by a beep.
#pragma once

void ConnectMessages();
