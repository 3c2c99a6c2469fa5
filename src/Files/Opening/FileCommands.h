// What people do with whole notebooks: save, save under another name, go back to the file, close. Each may
// ask something, and the notebook may have gone by the time it answers.
#pragma once

#include "Foundation/LiveRef.h"

#include <string>

class Notebook;

// One without a file gets a name first.
[[nodiscard]] bool SaveNotebook(LiveRef<Notebook> notebook);
// False also when the user chose a form for other programs: the notebook itself is saved nowhere then.
[[nodiscard]] bool SaveNotebookAs(LiveRef<Notebook> notebook);

// Reads the file again. What was changed since it was saved is lost; nothing is when there is no such file.
bool RevertNotebook(LiveRef<Notebook> notebook, bool asks = true);

// For whoever closes the notebook's window: whether it may go. Changes are saved or given up before, as the
// user says or the notebook's options.
bool AskIfSaveChanges(LiveRef<Notebook> notebook, bool isQuitting = false);
// Whether that would ask. What its file does not hold any more counts as changed from then on.
bool AsksAboutChanges(Notebook& notebook);

// The one that shows the file; null for none.
Notebook* FindNotebookOfFile(std::string const& path);
// Only by the path that it was opened with, without a look at any file.
Notebook* FindNotebookWithPath(std::string const& path);

void InitFileCommands();
