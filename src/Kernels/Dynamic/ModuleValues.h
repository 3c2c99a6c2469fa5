// Dynamic modules as kernels know them.
#pragma once

class Notebook;

// Values of module variables that only a kernel has, such as functions, are saved with the notebook.
void KeepModuleValues(Notebook& notebook);

// FEPrivate`ParentDynamicModule: what kernels call the module around whoever asks.
void RegisterModuleValues();
