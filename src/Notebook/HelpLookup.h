// The documentation. Kernels hold it: they find what a text is about, and show it in the help viewer, a
// notebook with a toolbar of its own.
#pragma once

#include "Expressions/ExprObject.h"

class Notebook;

void InitHelpCommands();

// The one that is nearest to the front; null when there is none.
Notebook* FindHelpViewer();
// A help browser's window is no viewer: its pages come from the program's own index, and only stand there to
// be read.
bool IsHelpBrowser(Notebook const& notebook);
Notebook* FindHelpBrowser();
// A new viewer, without a page. It does not show yet.
Notebook* MakeHelpViewer();

// False once a kernel has answered that it knows of no documentation.
bool MayHaveDocumentation();

// The name or the word at the caret; without one the page that the user has chosen to begin with. False,
// after a message, when no kernel can look it up.
bool LookUpSelection(Notebook* notebook, bool usesViewer);
// What a link names: a text, or {text, viewer, options}; null for the first page.
bool OpenHelpLink(ExprObject const* link);
