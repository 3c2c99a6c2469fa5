#pragma once

// Each connects its packets.
void InitEvaluatorPackets();
void InitParallelLinks();
void InitFrontEndPackets();
