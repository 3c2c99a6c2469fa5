// Whether what is selected may be changed. Whoever refuses tells the user why.
#pragma once

#include "Foundation/Temporarily.h"

class Notebook;

enum class SelectionChange
{
    Edit,
    Options, // of cells, such as that which protects them
    Delete
};
// Asks the user before the first change of a notebook that was made for viewing. Whoever calls it is in no
// walk.
bool ConfirmNotebookEdit(Notebook& notebook);
// Whether the change is refused, after a message. The question of ConfirmNotebookEdit is asked here, too.
bool IsSelectionProtected(Notebook& notebook, SelectionChange change);

// Kernels write into protected notebooks too.
class ProtectionOverride
{
public:
    ProtectionOverride();

private:
    Temporarily<bool> const setting;
};
