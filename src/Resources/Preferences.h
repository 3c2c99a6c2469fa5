// The user's settings: read at start-up, written some seconds after a change, never lost to a crash.
#pragma once

#include <string>

// The first reading, before fonts and resources stand, takes only languages, fonts, paths and the start-up
// sound; the second takes everything, and from then on changes are saved.
enum class PreferencesPass
{
    Early,
    Full
};

void LoadSystemInitFiles(PreferencesPass pass);
void LoadPreferences(PreferencesPass pass);

// After every change of a global option. Several changes in a row make one save.
void PreferencesChanged(bool languageChanged);

// Writes what is due; with `force` at once.
void SavePreferences(bool force);

std::string GetCurrentPreferencesPath();
