// The natural languages that texts are written in, and the dictionaries for them: the user's and the
// program's own, else those of the system.
#pragma once

#include "Resources/InterfaceLanguage.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What people write in who have not said it: the language of their system. Without a dictionary for it their
// formulas still have decimal commas.
std::string LanguageOfNewTexts();

// In the order of their names.
std::vector<std::string_view> KnownLanguages();
bool IsKnownLanguage(std::string_view name);
// 0 for a language that nobody knows, and empty for such a number.
int NumberInRichText(std::string_view language);
std::string_view LanguageInRichText(int number);

// The files of a language below the directories of SpellingDictionariesPath, in the order of their names.
std::vector<std::string> FindDictionaryFiles(std::string_view language);

struct SpellingFiles
{
    std::string affixes, words;
};
std::optional<SpellingFiles> FindSpellingFiles(std::string_view language);
// Empty when there are none.
std::string FindHyphenationFile(std::string_view language);
