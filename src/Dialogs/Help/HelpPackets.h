// What kernels ask of the help browser.
#pragma once

void InitHelpPackets();
