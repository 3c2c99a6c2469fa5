#pragma once

// Connects the documents with their kernels: services, commands and packets.
void InitEvaluation();
