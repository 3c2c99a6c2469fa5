#include "Text/Spelling/Dictionary.h"

#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Synaptor/LinkText.h"
#include "Text/Spelling/Languages.h"

#include <fstream>
#include <hunspell.hxx>
#include <iterator>
#include <map>

namespace {

std::string readAll(std::string const& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// One word a line.
std::vector<std::u16string> wordsOfLines(std::string const& text)
{
    std::vector<std::u16string> words;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find('\n', start), text.size());
        std::string_view line = std::string_view(text).substr(start, end - start);
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        if (!line.empty())
            words.push_back(FromUTF8(line));
        start = end + 1;
    }
    return words;
}

// A list of words; a pair is one word in two parts.
std::vector<std::u16string> wordsOfList(std::string const& text, std::string const& path)
{
    std::vector<std::u16string> words;
    const ExprRef list = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
    if (!list || !list->isList()) {
        ReportErrorOfObject(TextResource::cannotReadWordList, path);
        return words;
    }
    for (int i = 1; i <= list->length(); ++i) {
        ExprObject const* const word = list->part(i);
        const bool isPair = word->isListOf(2) && word->part(1)->isString() && word->part(2)->isString();
        if (word->isString())
            words.push_back(DecodeLinkText(word->text()));
        else if (isPair)
            words.push_back(DecodeLinkText(word->text(1)) + DecodeLinkText(word->text(2)));
    }
    return words;
}

}

SpellingDictionary* SpellingDictionary::of(std::string const& language)
{
    static std::map<std::string, std::unique_ptr<SpellingDictionary>> dictionaries;
    const auto [entry, isNew] = dictionaries.try_emplace(language);
    if (isNew && FindSpellingFiles(language))
        entry->second.reset(new SpellingDictionary(language));
    if (entry->second)
        return entry->second.get();
    return IsKnownLanguage(language) ? nullptr : of("English");
}

SpellingDictionary::SpellingDictionary(std::string const& language)
{
    const SpellingFiles files = *FindSpellingFiles(language);
    dictionary = std::make_unique<Hunspell>(files.affixes.c_str(), files.words.c_str());
    encoding = std::make_unique<DictionaryEncoding>(dictionary->get_dict_encoding().c_str());
    for (std::string const& file : FindDictionaryFiles(language))
        addWords(file);
}

SpellingDictionary::~SpellingDictionary() = default;

void SpellingDictionary::addWords(std::string const& file)
{
    const std::string_view name = file;
    const std::vector<std::u16string> added = name.ends_with(".tr")  ? wordsOfLines(readAll(file))
                                              : name.ends_with(".q") ? wordsOfList(readAll(file), file)
                                                                     : std::vector<std::u16string>();
    for (std::u16string const& word : added)
        words.insert(NormalizedWord(word));
}

bool SpellingDictionary::knows(std::u16string_view asked) const
{
    const std::u16string word(asked);
    constexpr std::size_t mostAnswers = 50'000;
    if (const auto known = answers.find(word); known != answers.end())
        return known->second;
    const std::optional<std::string> bytes =
        words.contains(word) ? std::optional(std::string()) : encoding->encode(word);
    const bool isKnown = bytes && (bytes->empty() || dictionary->spell(*bytes));
    if (answers.size() == mostAnswers)
        answers.clear();
    return answers[word] = isKnown;
}

std::vector<std::u16string> SpellingDictionary::suggest(std::u16string_view word) const
{
    std::vector<std::u16string> suggestions;
    if (const std::optional<std::string> bytes = encoding->encode(word))
        for (std::string const& suggestion : dictionary->suggest(*bytes))
            suggestions.push_back(encoding->decode(suggestion));
    return suggestions;
}

std::u16string NormalizedWord(std::u16string_view word)
{
    std::u16string normal;
    for (char16_t const character : word)
        switch (character) {
        case 0x2010:
        case 0x2011:
            normal += u'-';
            break;
        case 0x2019:
            normal += u'\'';
            break;
        case 0x00AD:
        case 0xF760:
            break;
        default:
            normal += character;
        }
    return normal;
}
