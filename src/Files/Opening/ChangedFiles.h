// Files that other programs write while their notebooks are open: another version is checked out, or a
// colleague's comes into a shared folder.
#pragma once

#include "Files/NotebookFile.h"
#include "Foundation/LiveRef.h"

#include <functional>
#include <string>
#include <string_view>

class Notebook;

enum class FileChange
{
    None,
    NewVersion,
    OldVersion, // put back from a copy: nobody has gone on from what the notebook holds
    Damage,     // or a copy on its way
    Absence
};

// What a notebook was read from or saved as last. Whether that is still in its file is decided here alone,
// for who follows the file, saves or closes. On any thread.
class KnownVersion
{
public:
    explicit KnownVersion(Notebook const& notebook);

    FileChange changeIn(std::string const& path) const;

    FileStamp stamp = {};

private:
    FileStamp late = {};                           // of a save that was given up
    std::function<bool(std::string_view)> holdsIt; // none without a file
    bool isNotebook;
};

// Its file is to be saved as it is, though the user has changed nothing. Another version of the file ends
// that.
void MarkAsModifiedByFile(Notebook& notebook);

// The user is asked about what others have done to its file. Without changes of his own it counts as modified
// until the file holds it again.
void MarkAsModifiedByOthers(Notebook& notebook, FileChange change);

// Whether it counts as modified by its file alone: the user has changed nothing since he saved or read it.
bool IsModifiedByFileAlone(Notebook const& notebook);

// Likewise before it closes, if its window alone holds somebody's work. Who has only read there loses nothing
// when others go on.
void MarkIfLostByClosing(Notebook& notebook);

// Where the user was he goes on, in a window that stays where it is. Versions that he has to choose from are
// selected instead.
bool ReadInPlace(LiveRef<Notebook> const& notebook, std::function<bool()> const& read);

// Without changes of its own it is read again, in the same place, and Undo brings back what stood there; with
// changes it stays, and its window tells of it either way. Where the file has gone, lacks its end or is
// older, the notebook stays as it is, too, and counts as modified until the file is whole. Nobody waits for
// the file's folder.
void FollowFileOfNotebook(LiveRef<Notebook> notebook);

// Whether what it was read from or saved as last is still there. A disk that is silent or has gone
// keeps nobody waiting: it counts as unchanged.
bool IsInItsFile(Notebook const& notebook);
