#pragma once

// What kernels say of the values that the program shows: that they have changed, and the new ones.
void InitDynamicPackets();
