#pragma once

void InitDebuggerPackets();
