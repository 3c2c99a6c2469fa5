#include "Text/Spelling/Spelling.h"

#include "Boxes/CellServices.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/InterfaceLanguage.h"
#include "Synaptor/LinkText.h"
#include "Text/Spelling/Dictionary.h"
#include "Text/Spelling/Languages.h"
#include "Text/Spelling/Letters.h"
#include "Text/Spelling/WordScanner.h"

#include <algorithm>
#include <deque>
#include <map>
#include <unordered_map>

namespace {

using Problem = TextResource;

constexpr char Code[] = "Quorvelline";

WordSuggester const* CodeSpelling = nullptr;
ExprRef Replacements = nullptr;

bool isAmong(KeywordSet<SpellingProblem> problems, Problem problem)
{
    const std::optional<SpellingProblem> named = SpellingProblemOf(problem);
    return named && problems.has(*named);
}

std::u16string wordOf(ExprObject const* entry)
{
    ExprObject const* const word = entry->isRule() ? entry->part(1) : entry;
    return word->isString() ? DecodeLinkText(word->text()) : std::u16string();
}

// The entries of a list by their words. Of several the first holds.
struct WordIndex
{
    explicit WordIndex(ExprRef const& indexed) : list(indexed)
    {
        for (int i = 1; i <= list->length(); ++i)
            entries.try_emplace(wordOf(list->part(i)), list->part(i));
    }

    ExprRef list;
    std::unordered_map<std::u16string, ExprObject const*> entries;
};

// The lists change seldom, and each word of a text is looked for in all of them.
WordIndex const& indexOf(ExprRef const& list)
{
    constexpr std::size_t most = 32;
    static Everlasting<std::deque<WordIndex>> kept;
    const auto known = std::ranges::find(*kept, list, &WordIndex::list);
    if (known != kept->end())
        return *known;
    if (kept->size() == most)
        kept->pop_front();
    return kept->emplace_back(list);
}

ExprObject const* findEntry(std::vector<ExprRef> const& lists, std::u16string_view word)
{
    const std::u16string key(word);
    for (ExprRef const& list : lists) {
        auto const& entries = indexOf(list).entries;
        if (const auto found = entries.find(key); found != entries.end())
            return found->second;
    }
    return nullptr;
}

bool isRomanNumeral(std::u16string_view word)
{
    return word.size() > 1 && word.find_first_not_of(u"IVXLCDM") == word.npos;
}

// What kind of word it is, whatever language it is in.
std::optional<Problem> shapeOf(std::u16string_view word)
{
    if (word.size() == 1)
        return Problem::spellingSingleCharacter;
    const auto letters = std::ranges::count_if(word, [](char16_t c) { return IsLetter(c); });
    const auto digits = std::ranges::count_if(word, [](char16_t c) { return IsDigit(c); });
    if (digits > 0)
        return letters == 0 ? Problem::spellingNumber : Problem::spellingWordWithNumber;
    if (isRomanNumeral(word))
        return Problem::spellingRomanNumeral;
    if (letters > 1 && std::ranges::none_of(word, [](char16_t c) { return IsLowerCase(c); }))
        return Problem::spellingAllCapitals;
    return {};
}

class WordCheck
{
public:
    WordCheck(SpellingDictionary const& dictionary, SpellingOptions const& options,
              SpellingWordLists const& lists)
        : dictionary(dictionary), options(options), lists(lists)
    {}

    std::optional<Problem> check(std::u16string_view written, std::u16string_view before,
                                 bool startsSentence) const
    {
        const bool isRepeated = !before.empty() && written == before;
        const std::optional<Problem> shape = shapeOf(written);
        for (std::optional<Problem> const& kind :
             {isRepeated ? std::optional(Problem::spellingRepeatedWord) : std::nullopt, shape}) {
            if (kind && isAmong(options.alwaysStop, *kind))
                return kind;
            if (kind && isAmong(options.alwaysSkip, *kind))
                return {};
        }
        if (isRepeated)
            return Problem::spellingRepeatedWord;
        const std::u16string word = ListedWord(written);
        if (findEntry(lists.incorrect, word) || findEntry(lists.suggestions, word))
            return Problem::spellingIncorrectWord;
        if (isCorrect(word))
            return startsSentence && IsLowerCase(word.front())
                       ? ifStopped(Problem::spellingUncapitalizedStart)
                       : std::nullopt;
        if (const std::optional<Problem> variant = variantOf(word))
            return ifStopped(*variant);
        return shape ? shape : Problem::spellingUnknownWord;
    }

private:
    bool isCorrect(std::u16string_view word) const
    {
        return findEntry(lists.correct, word) || dictionary.knows(word);
    }

    // A right word in another form.
    std::optional<Problem> variantOf(std::u16string_view word) const
    {
        if (isCorrect(ToLowerCase(word)) || isCorrect(ToTitleCase(word)))
            return Problem::spellingCaseDifference;
        const std::size_t apostrophe = word.find(u'\'');
        const bool isEnclitic =
            apostrophe != word.npos && apostrophe > 0 && isCorrect(word.substr(0, apostrophe));
        return isEnclitic ? std::optional(Problem::spellingEnclitic) : std::nullopt;
    }

    std::optional<Problem> ifStopped(Problem problem) const
    {
        return isAmong(options.alwaysStop, problem) ? std::optional(problem) : std::nullopt;
    }

    SpellingDictionary const& dictionary;
    SpellingOptions const& options;
    SpellingWordLists const& lists;
};

std::u16string_view partOf(std::u16string_view text, ScannedWord const& word)
{
    return text.substr(std::size_t(word.start), std::size_t(word.end - word.start));
}

// An unknown word may be several that are known.
std::optional<SpellingFault> checkParts(WordCheck const& check, std::u16string_view text,
                                        ScannedWord const& word, Problem problem,
                                        KeywordSet<WordSplitting> splitting)
{
    ScannedWord part;
    WordScanner parts(text.substr(0, std::size_t(word.end)), word.start, splitting);
    bool hasParts = false;
    while (parts.next(part)) {
        if (part.start == word.start && part.end == word.end)
            break;
        hasParts = true;
        if (const std::optional<Problem> own = check.check(partOf(text, part), {}, false))
            return SpellingFault{*own, part.start, part.end};
    }
    return hasParts ? std::nullopt : std::optional(SpellingFault{problem, word.start, word.end});
}

void addList(std::vector<ExprRef>& lists, ExprObject const* list)
{
    const bool isKnown =
        std::ranges::any_of(lists, [&](ExprRef const& known) { return known.get() == list; });
    if (list && list->isList() && list->length() > 0 && !isKnown)
        lists.emplace_back(list);
}

bool isMisspelling(Problem problem)
{
    switch (problem) {
    case Problem::spellingUnknownWord:
    case Problem::spellingIncorrectWord:
        return true;
    default:
        return false;
    }
}

bool isCollected(Problem problem)
{
    return isMisspelling(problem) || problem == Problem::spellingWordWithNumber ||
           problem == Problem::spellingAllCapitals || problem == Problem::spellingRomanNumeral;
}

}

// Their texts stand in the order of the keywords.
std::optional<SpellingProblem> SpellingProblemOf(TextResource problem)
{
    const int place = int(problem) - int(TextResource::spellingUncapitalizedStart);
    return problem >= TextResource::spellingUncapitalizedStart && problem <= TextResource::spellingEnclitic
               ? std::optional(SpellingProblem(int(SpellingProblem::UncapitalizedStartOfSentence) + place))
               : std::nullopt;
}

SpellingOptions GetSpellingOptions(CellStyle const* style)
{
    return {GetCellStyleKeywords<SpellingProblem>(style, StyleOption::SpellingOptionsAlwaysStop),
            GetCellStyleKeywords<SpellingProblem>(style, StyleOption::SpellingOptionsAlwaysSkip),
            GetCellStyleKeywords<WordSplitting>(style, StyleOption::SpellingOptionsWordSplitting)};
}

SpellingWordLists GetSpellingWordLists(CellStyle const* style)
{
    SpellingWordLists lists;
    std::vector<CellStyle const*> levels = {style};
    for (CellStyle const* const outer : GetCellServices().outerStyles(Place::current()))
        levels.push_back(outer);
    for (CellStyle const* const level : levels) {
        addList(lists.correct, GetCellStyleExpr(level, StyleOption::SpellingDictionariesCorrectWords));
        addList(lists.incorrect, GetCellStyleExpr(level, StyleOption::SpellingDictionariesIncorrectWords));
        addList(lists.suggestions, GetCellStyleExpr(level, StyleOption::SpellingDictionariesSuggestions));
    }
    addList(lists.suggestions, Replacements.get());
    return lists;
}

std::u16string ListedWord(std::u16string_view written)
{
    std::u16string word = NormalizedWord(written);
    if (word.size() > 1 && word.back() == '.')
        word.pop_back();
    return word;
}

void SetSpellingReplacements(ExprRef replacements)
{
    Replacements = std::move(replacements);
}

std::string GetCellSpellingLanguage(CellStyle const* style)
{
    char const* const category = GetCellStyleString(style, StyleOption::LanguageCategory);
    const std::string_view name = category ? category : "None";
    if (name == "NaturalLanguage")
        return GetTextLanguage(style).name;
    return name == "Language" || name == "$Language" ? InterfaceLanguage() : std::string(name);
}

void SetCodeSuggester(WordSuggester const* handler)
{
    CodeSpelling = handler;
}

bool IsSpellingChecked(std::string_view language)
{
    return language != Code && language != "None" && language != "Formula";
}

std::optional<SpellingFault> FindSpellingFault(std::string const& language, std::u16string_view text,
                                               int start, SpellingOptions const& options,
                                               SpellingWordLists const& lists)
{
    SpellingDictionary const* const dictionary =
        IsSpellingChecked(language) ? SpellingDictionary::of(language) : nullptr;
    if (!dictionary)
        return {};
    const WordCheck check(*dictionary, options, lists);
    WordScanner words(text, start);
    ScannedWord word, before;
    while (words.next(word)) {
        const std::u16string_view between =
            text.substr(std::size_t(before.end), std::size_t(word.start - before.end));
        const bool isNextTo = before.end > 0 && between.find_first_not_of(u' ') == between.npos;
        const std::optional<Problem> problem = check.check(
            partOf(text, word), isNextTo ? partOf(text, before) : std::u16string_view(), word.startsSentence);
        before = word;
        if (!problem)
            continue;
        const bool maySplit = *problem == Problem::spellingUnknownWord && !options.splitting.isEmpty();
        if (!maySplit)
            return SpellingFault{*problem, word.start, word.end};
        if (const auto fault = checkParts(check, text, word, *problem, options.splitting))
            return fault;
    }
    return {};
}

std::vector<std::u16string> SpellingSuggest(std::string const& language, std::u16string_view word,
                                            SpellingWordLists const& lists, TextResource problem)
{
    if (language == Code && CodeSpelling)
        return CodeSpelling->suggest(word);
    std::vector<std::u16string> suggestions;
    const auto add = [&](std::u16string suggestion) {
        if (!suggestion.empty() && std::ranges::find(suggestions, suggestion) == suggestions.end())
            suggestions.push_back(std::move(suggestion));
    };
    if (problem == Problem::spellingRepeatedWord)
        add(std::u16string(word));
    if (problem == Problem::spellingUncapitalizedStart)
        add(ToTitleCase(word.substr(0, 1)).append(word.substr(1)));
    const std::u16string normal = NormalizedWord(word);
    if (ExprObject const* const rule = findEntry(lists.suggestions, normal); rule && rule->isRule()) {
        ExprObject const* const replacement = rule->part(2);
        for (int i = 1; i <= (replacement->isList() ? replacement->length() : 0); ++i)
            add(wordOf(replacement->part(i)));
        add(wordOf(replacement));
    }
    if (SpellingDictionary const* const dictionary =
            IsSpellingChecked(language) ? SpellingDictionary::of(language) : nullptr)
        for (std::u16string& suggestion : dictionary->suggest(normal))
            add(std::move(suggestion));
    return suggestions;
}

bool IsWordMisspelled(std::u16string_view word, CellStyle const* style)
{
    const std::optional<SpellingFault> fault = FindSpellingFault(
        GetCellSpellingLanguage(style), word, 0, GetSpellingOptions(style), GetSpellingWordLists(style));
    return fault && isMisspelling(fault->problem);
}

std::vector<std::u16string> SuggestionsForWord(std::u16string_view word, CellStyle const* style)
{
    return SpellingSuggest(GetCellSpellingLanguage(style), word, GetSpellingWordLists(style));
}

void CollectMisspellings(std::u16string_view text, CellStyle const* style, std::set<std::u16string>& words)
{
    constexpr std::size_t longest = 240;
    const std::string language = GetCellSpellingLanguage(style);
    static std::set<std::string> unknown;
    if (IsSpellingChecked(language) && !SpellingDictionary::of(language) && unknown.insert(language).second)
        ReportSeriousError(TextResource::noSpellingDictionary, language);
    const SpellingOptions options = GetSpellingOptions(style);
    const SpellingWordLists lists = GetSpellingWordLists(style);
    int start = 0;
    while (const auto fault = FindSpellingFault(language, text, start, options, lists)) {
        const std::size_t length = std::size_t(fault->end - fault->start);
        if (isCollected(fault->problem))
            words.emplace(text.substr(std::size_t(fault->start), std::min(length, longest)));
        start = fault->end;
    }
}

// Lists that were seen are held, so that no other one gets their address.
int SpellingListsGeneration(CellStyle const* style)
{
    struct Seen
    {
        std::string language;
        SpellingWordLists lists;
    };
    static std::vector<Seen> all;
    static int forgotten = 0;
    constexpr std::size_t mostSeen = 64;

    Seen now = {GetCellSpellingLanguage(style), GetSpellingWordLists(style)};
    const auto areSame = [](std::vector<ExprRef> const& a, std::vector<ExprRef> const& b) {
        return std::ranges::equal(a, b,
                                  [](ExprRef const& x, ExprRef const& y) { return x.get() == y.get(); });
    };
    const auto known = std::ranges::find_if(all, [&](Seen const& seen) {
        return seen.language == now.language && areSame(seen.lists.correct, now.lists.correct) &&
               areSame(seen.lists.incorrect, now.lists.incorrect) &&
               areSame(seen.lists.suggestions, now.lists.suggestions);
    });
    if (known != all.end())
        return forgotten + int(known - all.begin()) + 1;
    if (all.size() == mostSeen) {
        forgotten += int(mostSeen);
        all.clear();
    }
    all.push_back(std::move(now));
    return forgotten + int(all.size());
}
