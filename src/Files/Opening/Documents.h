// Notebooks that stand open in windows of their own, and how they come and go.
#pragma once

#include "Foundation/LiveRef.h"

#include <span>
#include <string>

class DesktopWindow;
class Notebook;

// In a window of its own, to which the notebook belongs from then on.
DesktopWindow* ShowNotebook(LiveOwner<Notebook> notebook, bool isVisible = true);

// The same for a document, for which the empty notebook of the start gives way. Null when it has closed
// again.
DesktopWindow* ShowDocument(LiveOwner<Notebook> notebook);

// The window that shows the file already, or a new one. Null, after a message, when it can't be read. A
// picture becomes a cell of a notebook that has no file yet.
DesktopWindow* OpenNotebookFile(std::string const& path);
// The same for files that the user opens: the menu of recent files offers them from then on.
DesktopWindow* OpenFile(std::string const& path);
enum class MissingFile
{
    Reported,
    AskedFor // the user may know where it is now
};
// A name in a link: seen from the notebook's folder, else along the NotebookPath.
DesktopWindow* OpenFileByName(LiveRef<Notebook> notebook, std::string const& name,
                              MissingFile missing = MissingFile::Reported);
// The file that this opens; empty when there is none.
std::string FindFileByName(Notebook const* notebook, std::string const& name);
// The window closes together with the owner, unless it was open before.
DesktopWindow* OpenFileOfOwner(LiveRef<Notebook> owner, std::string const& name);

// Without a file, and named Untitled-1 and so on.
LiveOwner<Notebook> MakeUntitledNotebook();
// The first of these names that no open window has.
std::string NextUntitledName();
// Takes the options of the user's DefaultNotebook, without its cells, and the user's language.
void FollowDefaultNotebook(Notebook& notebook);
// With the options of the user's DefaultNotebook.
DesktopWindow* NewNotebook();
DesktopWindow* NewPackage();
DesktopWindow* NewText();

// What stands open when the program has started: these files, and the user's own. Without any an empty
// notebook, whose place the first document takes. False, after a message, when one of them can't be opened.
bool OpenStartDocuments(std::span<std::string const> paths);

// Asks about unsaved changes; false when the notebook stays open.
bool CloseNotebook(LiveRef<Notebook> notebook);
// Gives up its changes, unless it stays open for another reason. Who has to agree, since it is being
// evaluated, is asked about them as well.
bool CloseNotebookUnsaved(LiveRef<Notebook> notebook);
// Where several have changes, the user says once whether to look at each.
bool CloseAllNotebooks();
// The same questions for the program's end. All stays open, since any of them may be answered by Cancel.
bool SettleAllChanges();
// Asks nothing and saves nothing.
void AbandonAllNotebooks();

void InitDocumentCommands();
