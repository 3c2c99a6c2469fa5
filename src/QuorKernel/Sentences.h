// What the kernel says to people, in the languages of their notebooks.
#pragma once

#include "QuorKernel/SentenceRows.h"

#include <initializer_list>
#include <string>
#include <string_view>

enum class Language
{
    English,
    German,
    French,
    Spanish
};
// Of a natural language as options name it: Swiss German is German. English for those without sentences.
Language LanguageNamed(std::string_view name);

// A row of resources/kernel-sentences.tsv, by its English text: "{1}" and "{2}" stand for what it is about.
// One that is missing there doesn't compile.
class Sentence
{
public:
    consteval Sentence(char const* english) : row(find(english)) {}

    std::string_view in(Language language) const { return row->texts[int(language)]; }
    bool operator==(Sentence const&) const = default;

private:
    static consteval SentenceRow const* find(std::string_view english)
    {
        for (SentenceRow const& row : SentenceRows)
            if (row.texts[0] == english)
                return &row;
        throw "There is no such sentence in resources/kernel-sentences.tsv.";
    }

    SentenceRow const* row;
};

// As link text, in the language of the notebook whose input is answered.
std::string Told(Sentence sentence, std::initializer_list<std::string_view> about = {});
