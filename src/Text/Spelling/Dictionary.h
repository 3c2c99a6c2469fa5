// The words of one language: a Hunspell dictionary, and the word lists that lie beside it.
#pragma once

#include "Text/Spelling/DictionaryEncoding.h"

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class Hunspell;

class SpellingDictionary
{
public:
    // Loaded once and kept. Null when the language has no dictionary; one that nobody knows is checked as
    // English.
    static SpellingDictionary* of(std::string const& language);

    ~SpellingDictionary();

    // The word is normalised (below).
    bool knows(std::u16string_view word) const;
    std::vector<std::u16string> suggest(std::u16string_view word) const;

private:
    explicit SpellingDictionary(std::string const& language);
    void addWords(std::string const& file);

    std::unique_ptr<Hunspell> dictionary;
    std::unique_ptr<DictionaryEncoding> encoding;
    std::unordered_set<std::u16string> words;
    mutable std::unordered_map<std::u16string, bool> answers; // texts are made of few words
};

// One form for hyphens and apostrophes, and nothing that is not seen.
std::u16string NormalizedWord(std::u16string_view word);
