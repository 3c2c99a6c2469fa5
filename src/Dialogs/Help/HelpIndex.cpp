#include "Dialogs/Help/HelpIndex.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Platform/Exchange/WebBrowser.h"
#include "Resources/DirectoryTokens.h"
#include "Resources/FileNameTokens.h"
#include "Resources/PackedValues.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>

namespace {

std::string inSmallLetters(std::string_view text)
{
    std::string small(text);
    for (char& letter : small)
        letter = char(ASCIIToLower(static_cast<unsigned char>(letter)));
    return small;
}

}

std::vector<std::string> WordsOfQuestion(std::string_view question)
{
    constexpr std::string_view common[] = {"and",  "are",  "can",  "does",  "for",  "from",
                                           "get",  "how",  "into", "make",  "not",  "the",
                                           "this", "what", "when", "where", "with", "you"};
    constexpr std::size_t shortest = 3;
    std::vector<std::string> words(1);
    for (const char letter : inSmallLetters(question)) {
        if (std::isalnum(static_cast<unsigned char>(letter)) || (letter & 0x80))
            words.back() += letter;
        else
            words.emplace_back();
    }
    std::erase_if(words, [&](std::string const& word) {
        return word.size() < shortest || std::ranges::find(common, word) != std::end(common);
    });
    for (std::string& word : words)
        if (word.size() > shortest && word.ends_with('s'))
            word.pop_back();
    return words;
}

int BestEntryForWords(std::vector<std::vector<int>> const& entriesOfWords)
{
    std::map<int, double> worth;
    for (std::vector<int> const& entries : entriesOfWords)
        for (const int entry : entries)
            worth[entry] += 1. / double(entries.size());
    const auto best = std::ranges::max_element(worth, {}, &std::pair<int const, double>::second);
    return best == worth.end() ? HelpIndex::None : best->first;
}

std::vector<int> HelpIndex::below(int category) const
{
    std::vector<int> found;
    for (int node = category + 1; node < (*this)[category].end; node = (*this)[node].end)
        found.push_back(node);
    return found;
}

int HelpIndex::topCategoryOf(int node) const
{
    while (node > Top && parentOf(node) != Top)
        node = parentOf(node);
    return node > Top ? node : None;
}

int HelpIndex::findTopCategory(std::string_view name) const
{
    constexpr std::string_view ofTerms = "MasterIndex";
    for (const int category : below(Top)) {
        const std::string_view directory = path(category);
        const bool isNamed = directory.empty() ? name == ofTerms : FileDisplayName(directory) == name;
        if (isNamed || this->name(category) == name)
            return category;
    }
    return None;
}

int HelpIndex::entryBeside(int node, bool isForward) const
{
    const int top = topCategoryOf(node);
    if (top == None)
        return None;
    const int step = isForward ? 1 : -1, last = isForward ? (*this)[top].end : top;
    // Backward from a category begins with its last entry.
    int next = !isForward && (*this)[node].isCategory() ? (*this)[node].end - 1 : node + step;
    while (next != last && ((*this)[next].isCategory() || isSeparator(next)))
        next += step;
    return next == last ? None : next;
}

std::string_view HelpIndex::text(int node, int number) const
{
    char const* at = texts.data() + (*this)[node].texts;
    for (; number > 0; --number)
        at += std::strlen(at) + 1;
    return at;
}

std::string_view HelpIndex::path(int node) const
{
    return (*this)[node].flags & HelpNode::HasPath ? text(node, 1) : std::string_view();
}

std::string_view HelpIndex::tag(int node, HelpTag kind, int index) const
{
    HelpNode const& entry = (*this)[node];
    const int counts[] = {entry.indexTags, entry.copyTags, entry.findTags};
    if (index >= counts[int(kind)])
        return {};
    int place = 1 + (entry.flags & HelpNode::HasPath ? 1 : 0) + index;
    for (int before = 0; before < int(kind); ++before)
        place += counts[before];
    return text(node, place);
}

std::string_view HelpIndex::key(int node) const
{
    return (*this)[node].indexTags > 0 ? tag(node, HelpTag::Index) : name(node);
}

// "+++reading+++text" shows the text.
std::string_view HelpIndex::shownName(int node) const
{
    constexpr std::string_view mark = "+++";
    const std::string_view whole = name(node);
    if (!whole.starts_with(mark))
        return whole;
    const std::size_t end = whole.find(mark, mark.size());
    return whole.substr(end == whole.npos ? mark.size() : end + mark.size());
}

bool IsWholeHelpPath(std::string_view path)
{
    return IsWebAddress(path) || IsAbsoluteFileName(path);
}

// A path may be seen from the directory of the category around it.
std::string HelpIndex::fullPath(int node) const
{
    std::string full;
    for (; node != None; node = parentOf(node)) {
        const std::string_view own = path(node);
        if (own.empty())
            continue;
        full = full.empty() ? std::string(own) : AppendPathComponent(own, full);
        if (IsWholeHelpPath(own))
            break;
    }
    return IsWebAddress(full) ? full : ExpandDirectoryToken(full);
}

void HelpIndex::collectKeys() const
{
    keys.assign(1, '\0');
    for (int node = 0; node < size(); ++node) {
        if ((*this)[node].isCategory() || isSeparator(node))
            continue;
        const int count = std::max<int>((*this)[node].indexTags, 1);
        for (int i = 0; i < count; ++i) {
            keyPlaces.push_back({std::uint32_t(keys.size()), node});
            keys += (*this)[node].indexTags > 0 ? tag(node, HelpTag::Index, i) : name(node);
            keys += '\0';
        }
    }
    for (char& letter : keys)
        letter = char(ASCIIToLower(static_cast<unsigned char>(letter)));
}

// The pattern may begin or end with the zero that stands around a key.
int HelpIndex::findKey(std::string_view pattern, int first, int last) const
{
    const auto begin = std::ranges::lower_bound(keyPlaces, first, {}, &KeyPlace::node);
    const auto end = std::ranges::lower_bound(keyPlaces, last, {}, &KeyPlace::node);
    if (begin == end)
        return None;
    char const* const behind = keys.data() + (end == keyPlaces.end() ? keys.size() : end->start);
    int other = None;
    for (char const* at = keys.data() + begin->start - 1; at < behind;) {
        at = static_cast<char const*>(memmem(at, std::size_t(behind - at), pattern.data(), pattern.size()));
        if (!at)
            break;
        const std::uint32_t letter = std::uint32_t(at - keys.data()) + (pattern.front() == '\0');
        const auto next = std::ranges::upper_bound(begin, end, letter, {}, &KeyPlace::start);
        const int node = std::prev(next)->node;
        if ((*this)[node].flags & HelpNode::MainEntry)
            return node;
        if (other == None)
            other = node;
        if (next == end)
            break;
        at = keys.data() + next->start - 1;
    }
    return other;
}

int HelpIndex::find(std::string_view text, int category) const
{
    if (text.empty() || text.find('\0') != text.npos)
        return None;
    if (keyPlaces.empty())
        collectKeys();
    const int first = category + 1, last = (*this)[category].end;
    const std::string zero(1, '\0'), typed = inSmallLetters(text);
    for (std::string const& pattern : {zero + typed + zero, zero + typed, typed})
        if (const int found = findKey(pattern, first, last); found != None)
            return found;
    return None;
}

// Those that have a key in which a word begins like this one.
std::vector<int> HelpIndex::entriesWithWord(std::string_view word) const
{
    std::vector<int> found;
    for (std::size_t at = keys.find(word); at != keys.npos; at = keys.find(word, at + 1)) {
        const bool isBeginning = std::string_view("\0 /-", 4).find(keys[at - 1]) != std::string_view::npos;
        const auto next = std::ranges::upper_bound(keyPlaces, at, {}, &KeyPlace::start);
        const int node = std::prev(next)->node;
        if (isBeginning && (found.empty() || found.back() != node))
            found.push_back(node);
    }
    return found;
}

int HelpIndex::findByWords(std::string_view question) const
{
    if (keyPlaces.empty())
        collectKeys();
    std::vector<std::vector<int>> found;
    for (std::string const& word : WordsOfQuestion(question))
        found.push_back(entriesWithWord(word));
    return BestEntryForWords(found);
}

int HelpIndex::add(int parent, Node const& node)
{
    const auto count = [](std::vector<std::string> const& tags) {
        constexpr std::size_t mostTags = 1000;
        return std::uint16_t(std::min(tags.size(), mostTags));
    };
    HelpNode added;
    added.parent = parent;
    added.end = size() + 1;
    added.texts = std::uint32_t(texts.size());
    added.flags = std::uint16_t(node.flags | (node.path.empty() ? 0 : HelpNode::HasPath));
    added.indexTags = count(node.indexTags);
    added.copyTags = count(node.copyTags);
    added.findTags = count(node.findTags);
    const auto addText = [&](std::string const& text) {
        texts.append(text.c_str()); // up to a zero, which would end it
        texts += '\0';
    };
    addText(node.name);
    if (!node.path.empty())
        addText(node.path);
    for (auto const* tags : {&node.indexTags, &node.copyTags, &node.findTags})
        for (std::size_t i = 0; i < count(*tags); ++i)
            addText((*tags)[i]);
    nodes.push_back(added);
    return size() - 1;
}

int HelpIndex::addNotebook(std::string path)
{
    notebooks.push_back(std::move(path));
    return notebookCount() - 1;
}

std::unique_ptr<HelpIndex> HelpIndex::read(std::string const& file, std::string_view stamp)
{
    PackedReader reader(file);
    if (reader.text() != stamp)
        return nullptr;
    auto index = std::make_unique<HelpIndex>();
    index->looksEverywhere = reader.number();
    index->nodes = reader.table<HelpNode>();
    index->texts = reader.text();
    for (std::size_t left = reader.countOf(1); left > 0; --left)
        index->notebooks.push_back(reader.text());
    return reader.isComplete() ? std::move(index) : nullptr;
}

bool HelpIndex::write(std::string const& file, std::string_view stamp) const
{
    PackedWriter writer(file);
    writer.text(stamp);
    writer.number(looksEverywhere);
    writer.table(nodes);
    writer.text(texts);
    writer.number(std::int64_t(notebooks.size()));
    for (std::string const& notebook : notebooks)
        writer.text(notebook);
    return writer.commit();
}
