// Checks the spelling of text: word by word, by the dictionary of its language, and by the words and the
// kinds of problems that the user's options list.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/CommandTable.h"
#include "Options/KeywordTypes.h"

#include <array>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

enum class TextResource : int;
struct CellStyle;

// The problem is the number of the text that tells it.
struct SpellingFault
{
    TextResource problem{};
    int start = 0, end = 0;
};

// As options name it; null for those that are always told.
std::optional<SpellingProblem> SpellingProblemOf(TextResource problem);

struct SpellingOptions
{
    KeywordSet<SpellingProblem> alwaysStop, alwaysSkip;
    KeywordSet<WordSplitting> splitting;

    friend bool operator==(SpellingOptions const&, SpellingOptions const&) = default;
};
SpellingOptions GetSpellingOptions(CellStyle const* style);

// Those of the text's style first, then those of the session. Each list is searched once.
struct SpellingWordLists
{
    std::vector<ExprRef> correct, incorrect;
    std::vector<ExprRef> suggestions; // rules
};
SpellingWordLists GetSpellingWordLists(CellStyle const* style);
// As the lists hold a word that a text has.
std::u16string ListedWord(std::u16string_view word);
// What the user has replaced during this run, as rules.
void SetSpellingReplacements(ExprRef replacements);

// "None" and the names of languages; "Quorvelline" for code.
std::string GetCellSpellingLanguage(CellStyle const* style);

// Suggests words in a language of its own. That of code asks the kernel, which sets it.
class WordSuggester
{
public:
    virtual ~WordSuggester() = default;
    virtual std::vector<std::u16string> suggest(std::u16string_view word) const = 0;
};
void SetCodeSuggester(WordSuggester const* handler);

// What is in no language is not checked, and neither is code: any name may be right.
bool IsSpellingChecked(std::string_view language);
std::optional<SpellingFault> FindSpellingFault(std::string const& language, std::u16string_view text,
                                               int start, SpellingOptions const& options,
                                               SpellingWordLists const& lists);
// The best first. Some problems are not in the word itself.
std::vector<std::u16string> SpellingSuggest(std::string const& language, std::u16string_view word,
                                            SpellingWordLists const& lists, TextResource problem = {});

// By the style of the text.
bool IsWordMisspelled(std::u16string_view word, CellStyle const* style);
std::vector<std::u16string> SuggestionsForWord(std::u16string_view word, CellStyle const* style);
void CollectMisspellings(std::u16string_view text, CellStyle const* style, std::set<std::u16string>& words);
// Another number where the style's language or lists are others: answers for it are no longer good.
int SpellingListsGeneration(CellStyle const* style);
