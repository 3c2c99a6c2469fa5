// Values of module variables that only a kernel has, such as functions, are saved with the notebook.
#pragma once

class Notebook;

void KeepModuleValues(Notebook& notebook);
