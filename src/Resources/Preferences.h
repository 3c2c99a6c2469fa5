// The user's settings: read at start-up, written some seconds after a change, never lost to a crash or to a
// typing error in their file.
#pragma once

#include "Resources/InitFiles.h"

#include <functional>
#include <string>

// The init files that come with the program, then those of the installation.
void LoadSystemInitFiles(InitPass pass);

// The user's own. After the full pass changes are saved.
void LoadPreferences(InitPass pass);

// After every change of a global option. Several changes in a row make one save.
void PreferencesChanged(bool isLanguageChanged);

// An idle task: saves what is due. With `force`, at once.
void SavePreferences(bool force);

std::string GetCurrentPreferencesPath();

// What other copies of the program have changed in the file is taken over. Where both have changed the same
// option, this asks the user whether the one of this copy goes into the file; without it, it does.
using PreferencesQuestion = void (*)(std::string const& path, std::function<void(bool replace)> answer);
void SetPreferencesQuestion(PreferencesQuestion question);
