// Files that other programs write while their notebooks are open: another version is checked out, or a
// colleague's comes into a shared folder.
#pragma once

#include "Foundation/LiveRef.h"

class Notebook;

// Its file is to be saved as it is, though the user has changed nothing. Another version of the file ends
// that.
void MarkAsModifiedByFile(Notebook& notebook);

// Without changes of its own it is read again, in the same place, and Undo brings back what stood there; with
// changes its window tells of it. Where the file has gone or lacks its end, the notebook stays as it is, and
// counts as modified until the file is whole. Nobody waits for the file's folder.
void FollowFileOfNotebook(LiveRef<Notebook> notebook);
