#pragma once

// What kernels tell of their symbols and functions.
void InitSymbolPackets();
