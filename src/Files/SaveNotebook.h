// Notebooks into their files. The file holds the old notebook or the new one, whatever happens on the way.
#pragma once

#include "Foundation/LiveRef.h"

#include <string>

class Notebook;
enum class TextResource : int;

// For questions in which a yes destroys what nothing brings back: Return means no.
bool AgreesToLoss(Notebook& notebook, TextResource question, std::string const& name);
// For what others get: results that are still to come would be missing there, or old.
bool AgreesToPresentResults(Notebook& notebook);
// Asks before it replaces what another program has written. The notebook belongs to the file from then on,
// but where the name asks for another form: a notebook stays one that is saved as a program. False after a
// message or the user's no; file and notebook are as they were then.
[[nodiscard]] bool SaveNotebookToPath(LiveRef<Notebook> notebook, std::string const& path);
// For a program that saves by itself: the window tells of what another program has done to the file, and the
// user is asked when he saves.
bool SaveNotebookUnlessOthersWrote(LiveRef<Notebook> notebook);
// Leaves the notebook with its own file, and as modified as it was.
[[nodiscard]] bool SaveNotebookCopy(LiveRef<Notebook> notebook, std::string const& path);
// What others have written is written anew, as it was read, and marked as theirs where it holds code.
[[nodiscard]] bool CopyNotebookFile(std::string const& path, std::string const& target);
// What other programs read of it; never over the file of an open notebook.
[[nodiscard]] bool SaveForOthers(std::string const& path, std::string text);
