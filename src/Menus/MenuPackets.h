// Kernels may give the program other menus, and add items to those that change.
#pragma once

void InitMenuPackets();
