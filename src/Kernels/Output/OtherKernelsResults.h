// Each kernel knows its own results alone, whatever stands above an input.
#pragma once

class Kernel;
struct KernelTask;

// Says so below an input that uses the last result, when the input above is for another kernel.
void RemarkOnOtherKernelsResult(Kernel const& kernel, KernelTask& task);
