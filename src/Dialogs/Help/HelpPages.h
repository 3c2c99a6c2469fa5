// The pages of the documentation: a whole notebook, or those of its cells that speak of an entry. They are
// read, and nothing in them runs by that.
#pragma once

#include "Dialogs/Help/HelpIndex.h"
#include "Expressions/ExprObject.h"
#include "Foundation/LiveRef.h"

class Notebook;

// In place of what the notebook shows; its window and its own options stay. False, after a message, when
// there is nothing to show.
bool ShowHelpPage(LiveRef<Notebook> page, HelpIndex const& index, int entry, std::string const& title);
// The entry that shows the file in which most words of a question stand; None for none. Nothing is fetched
// from the web.
int FindHelpPageSaying(HelpIndex const& index, std::string_view question);
// Another browser or another index needs nothing of the files that were read last.
void ForgetHelpFiles();
