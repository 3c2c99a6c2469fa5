// Whether what is selected may be changed. Whoever refuses tells the user why.
#pragma once

class Notebook;

enum class SelectionChange
{
    Edit,
    Delete
};
// Also asks the user before the first change of a notebook that was made for viewing.
bool NoteSelectionIsProtected(Notebook& notebook, SelectionChange change);

// Kernels write into protected notebooks too.
class ProtectionOverride
{
public:
    ProtectionOverride();
    ~ProtectionOverride();
    ProtectionOverride(ProtectionOverride const&) = delete;
    ProtectionOverride& operator=(ProtectionOverride const&) = delete;
};
