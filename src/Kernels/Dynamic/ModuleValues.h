// Dynamic modules as kernels know them.
#pragma once

class Notebook;

// Values of module variables that only a kernel has, such as functions, are saved with the notebook.
void KeepModuleValues(Notebook& notebook);

// The idle task for buttons that take a while: what they set shows meanwhile, and they see what the user
// sets.
void FollowActsInModules();

// FEPrivate`ParentDynamicModule: what kernels call the module around whoever asks.
void RegisterModuleValues();
