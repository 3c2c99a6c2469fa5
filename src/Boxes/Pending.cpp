// So that tests link while these are still being built. Whoever lands one of them deletes it here.
#include "Editing/Syntax/Tokenize.h"

void Tokenize(LineDEQueue&, LineDEQueue&, Retokenizing&)
{}
