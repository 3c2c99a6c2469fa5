#include "Text/Hyphenation.h"

#include "Drawing/Fonts/TextDrawing.h"
#include "Expressions/Links/LinkStrings.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Spelling/DictionaryEncoding.h"
#include "Text/Spelling/Languages.h"
#include "Text/Spelling/Letters.h"
#include "Text/TextCharacters.h"
#include "Text/TextFont.h"

#include <algorithm>
#include <hyphen.h>
#include <map>
#include <memory>
#include <unordered_map>

namespace {

struct FreeDictionary
{
    void operator()(HyphenDict* dictionary) const { hnj_hyphen_free(dictionary); }
};

class HyphenationDictionary
{
public:
    explicit HyphenationDictionary(HyphenDict* dictionary)
        : dictionary(dictionary), encoding(dictionary->cset)
    {}

    // The same words come again and again.
    std::vector<int> const& placesIn(std::u16string_view word)
    {
        constexpr std::size_t mostWords = 20000;
        if (known.size() > mostWords)
            known.clear();
        const auto [entry, isNew] = known.try_emplace(std::u16string(word));
        if (isNew)
            entry->second = ask(word);
        return entry->second;
    }

private:
    std::vector<int> ask(std::u16string_view word) const
    {
        const std::optional<std::string> bytes = encoding.encode(word);
        if (!bytes || bytes->empty())
            return {};
        std::vector<char> marks(bytes->size() + 5);
        char** replacements = nullptr;
        int *starts = nullptr, *lengths = nullptr;
        const bool hasFailed = hnj_hyphen_hyphenate2(dictionary.get(), bytes->data(), int(bytes->size()),
                                                     marks.data(), nullptr, &replacements, &starts, &lengths);
        std::vector<int> places = hasFailed ? std::vector<int>() : placesOfMarks(*bytes, marks, replacements);
        if (replacements)
            for (std::size_t i = 0; i < bytes->size(); ++i)
                std::free(replacements[i]);
        for (void* const list :
             {static_cast<void*>(replacements), static_cast<void*>(starts), static_cast<void*>(lengths)})
            std::free(list);
        return places;
    }

    // An odd mark stands at the last byte before a place. Where the spelling would change is none.
    std::vector<int> placesOfMarks(std::string const& bytes, std::vector<char> const& marks,
                                   char** replacements) const
    {
        std::vector<int> places;
        int units = 0;
        for (std::size_t i = 0; i + 1 < bytes.size(); ++i) {
            const auto byte = static_cast<unsigned char>(bytes[i]);
            if (!encoding.isUTF8() || (byte & 0xC0) != 0x80)
                units += encoding.isUTF8() && byte >= 0xF0 ? 2 : 1;
            if ((marks[i] & 1) && !(replacements && replacements[i]))
                places.push_back(units);
        }
        return places;
    }

    std::unique_ptr<HyphenDict, FreeDictionary> dictionary;
    DictionaryEncoding encoding;
    std::unordered_map<std::u16string, std::vector<int>> known;
};

std::unique_ptr<HyphenationDictionary> loadDictionary(std::string const& language, bool isReported)
{
    const std::string file = FindHyphenationFile(language);
    if (file.empty()) {
        if (isReported)
            RecordErrorQuietly(TextResource::noHyphenationDictionary, language);
        return nullptr;
    }
    HyphenDict* const dictionary = hnj_hyphen_load(file.c_str());
    if (!dictionary) {
        ReportError(TextResource::badHyphenationDictionary, language);
        return nullptr;
    }
    return std::make_unique<HyphenationDictionary>(dictionary);
}

// Each language is tried once. One that has no dictionary is hyphenated as nothing; one that nobody knows, as
// English.
HyphenationDictionary* dictionaryOf(TextLanguage const& language)
{
    static std::map<std::string, std::unique_ptr<HyphenationDictionary>> dictionaries;
    const auto [entry, isNew] = dictionaries.try_emplace(language.name);
    if (isNew)
        entry->second = loadDictionary(language.name, language.isNamed);
    if (!entry->second && !IsKnownLanguage(language.name))
        return dictionaryOf({"English", false});
    return entry->second.get();
}

bool isDash(Unicode character)
{
    return character == '-' || character == 0x2013 || character == 0x2014;
}

bool isWordCharacter(Unicode character)
{
    return IsLetter(character) || isDash(character) || character == SoftHyphen;
}

std::vector<HyphenPoint> softHyphenPoints(std::u16string_view word)
{
    std::vector<HyphenPoint> points;
    for (std::size_t i = 0; i < word.size(); ++i)
        if (word[i] == SoftHyphen && i > 0)
            points.push_back({int(i) + 1, true});
    return points;
}

// Runs of letters are looked up on their own; between them a dash divides the word.
// Links and addresses: who copies them must not get hyphens with them.
bool isAddress(std::u16string_view word)
{
    if (word.find(u'@') != word.npos || word.find(u"://") != word.npos)
        return true;
    for (std::size_t dot = word.find('.'); dot != word.npos; dot = word.find('.', dot + 1))
        if (dot > 0 && dot + 1 < word.size() && IsLetter(word[dot - 1]) && IsLetter(word[dot + 1]))
            return true;
    return false;
}

std::vector<HyphenPoint> pointsOfAddress(std::u16string_view word)
{
    std::vector<HyphenPoint> points;
    for (std::size_t i = 1; i < word.size(); ++i)
        if ((word[i - 1] == '/' && word[i] != '/') || (word[i - 1] == '.' && IsLetter(word[i])))
            points.push_back({int(i), false});
    return points;
}

std::vector<HyphenPoint> dictionaryPoints(CellStyle const* style, std::u16string_view word)
{
    std::vector<HyphenPoint> points;
    for (std::size_t start = 0; start < word.size();) {
        std::size_t end = start;
        while (end < word.size() && IsLetter(word[end]))
            ++end;
        if (end > start)
            for (int const place : HyphenateWord(style, ToLowerCase(word.substr(start, end - start))))
                points.push_back({int(start) + place, true});
        while (end < word.size() && !IsLetter(word[end]))
            ++end;
        if (end < word.size() && isDash(word[end - 1]))
            points.push_back({int(end), false});
        start = end;
    }
    return points;
}

}

std::vector<int> HyphenateWord(CellStyle const* style, std::u16string_view letters)
{
    HyphenationDictionary* const dictionary = dictionaryOf(GetTextLanguage(style));
    return dictionary ? dictionary->placesIn(letters) : std::vector<int>();
}

std::vector<HyphenPoint> FindHyphenPoints(CellStyle const* style, std::u16string_view word)
{
    if (!GetCellStyleBool(style, StyleOption::Hyphenation))
        return {};
    if (word.find(SoftHyphen) != word.npos)
        return softHyphenPoints(word);
    std::size_t start = 0, end = word.size();
    while (start < end && !isWordCharacter(word[start]))
        ++start;
    while (end > start && !isWordCharacter(word[end - 1]))
        --end;
    const std::u16string_view inner = word.substr(start, end - start);
    std::vector<HyphenPoint> points =
        isAddress(inner) ? pointsOfAddress(inner) : dictionaryPoints(style, inner);
    const Point least = GetCellStylePoint(style, StyleOption::HyphenationOptionsHyphenationMinLengths);
    const int length = int(end - start);
    std::erase_if(points, [&](HyphenPoint const& point) {
        return point.position < least.x / FixCoordsPerPoint ||
               length - point.position < least.y / FixCoordsPerPoint;
    });
    for (HyphenPoint& point : points)
        point.position += int(start);
    return points;
}

std::u16string_view GetHyphen(CellStyle const* style)
{
    char const* const text = GetCellStyleString(style, StyleOption::HyphenationOptionsHyphenationCharacter);
    return text ? LinkTextToUnicodeCached(text) : std::u16string_view();
}

FixCoord GetHyphenWidth(CellStyle const* style)
{
    return GetWidthOfString(TextFont(style), GetHyphen(style));
}
