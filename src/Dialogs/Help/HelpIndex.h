// The documentation as a tree: categories, and in them entries that open pages. There is one for the whole
// program, made of what the documentation directories say, and kept in the cache for the next start.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A category or an entry. All stand in one array, each followed by those below it.
struct HelpNode
{
    enum Flag : std::uint16_t
    {
        Category = 1,
        HasPath = 2,   // a category's directory, an entry's file
        MainEntry = 4, // found before others of the same name
        IndexTerm = 8, // of the index notebooks that its find tags number
        CopiesKey = 16 // shows the cells that have its key as a tag
    };

    std::int32_t parent = -1;
    std::int32_t end = 0;    // behind the last one below it
    std::uint32_t texts = 0; // where they begin in the index: name, path, tags
    std::uint16_t flags = 0, indexTags = 0, copyTags = 0, findTags = 0;

    bool isCategory() const { return flags & Category; }
};

enum class HelpTag
{
    Index, // the names by which the entry is found, in place of its own
    Copy,  // its page is made of the cells that have this tag
    Find   // selected on the page
};

class HelpIndex
{
public:
    // Places in the tree are numbers. The first one is a category around all others.
    static constexpr int None = -1, Top = 0;

    int size() const { return int(nodes.size()); }
    HelpNode const& operator[](int node) const { return nodes[std::size_t(node)]; }
    std::vector<int> below(int category) const;
    int parentOf(int node) const { return nodes[std::size_t(node)].parent; }
    // The one directly below the first that the node stands in; None for that first one.
    int topCategoryOf(int node) const;
    // By its name or its directory's; None when there is none.
    int findTopCategory(std::string_view name) const;
    // The next entry in the same top category, or the one before. None at its ends.
    int entryBeside(int node, bool isForward) const;

    // UTF-8. Empty for what is not there.
    std::string_view name(int node) const { return text(node, 0); }
    std::string_view path(int node) const;
    std::string_view tag(int node, HelpTag kind, int index = 0) const;
    // By what an entry is found first.
    std::string_view key(int node) const;
    // Without what is only there for the order.
    std::string_view shownName(int node) const;
    bool isSeparator(int node) const { return name(node) == Separator; }
    // The file of an entry, the directory of a category.
    std::string fullPath(int node) const;

    // The entry that the text names, begins or is a part of, in capitals or not: main entries first, then in
    // the order of the tree. None when no entry below the category has it.
    int find(std::string_view text, int category = Top) const;
    // The one that most words of a question lead to; None for none.
    int findByWords(std::string_view question) const;

    // For the reader. A category is open until `end`.
    static constexpr char Separator[] = "(-";
    struct Node
    {
        std::uint16_t flags = 0;
        std::string name, path = {};
        std::vector<std::string> indexTags = {}, copyTags = {}, findTags = {};
    };
    int add(int parent, Node const& node);
    void end(int category) { nodes[std::size_t(category)].end = size(); }
    void removeLast() { nodes.pop_back(); }
    int addNotebook(std::string path);
    std::string const& notebook(int number) const { return notebooks[std::size_t(number)]; }
    int notebookCount() const { return int(notebooks.size()); }

    // Lookups look beyond the chosen category.
    bool looksEverywhere = false;

    // What was kept for this stamp; null for none.
    static std::unique_ptr<HelpIndex> read(std::string const& file, std::string_view stamp);
    bool write(std::string const& file, std::string_view stamp) const;

private:
    std::string_view text(int node, int number) const;
    void collectKeys() const;
    int findKey(std::string_view pattern, int first, int last) const;
    std::vector<int> entriesWithWord(std::string_view word) const;

    std::vector<HelpNode> nodes;
    std::string texts; // each ends in a zero
    std::vector<std::string> notebooks;

    // The keys of all entries in small letters, made for the first search: one behind the other, with zeros
    // in between.
    struct KeyPlace
    {
        std::uint32_t start;
        std::int32_t node;
    };
    mutable std::string keys;
    mutable std::vector<KeyPlace> keyPlaces;
};

// In small letters and the singular, without those that stand in every question.
std::vector<std::string> WordsOfQuestion(std::string_view question);
// Of the entries that each word leads to the one that most do; a word says the more, the fewer it leads to.
int BestEntryForWords(std::vector<std::vector<int>> const& entriesOfWords);

// Of the web or of this machine, and not seen from the directory around it.
bool IsWholeHelpPath(std::string_view path);

// For the language of the program; shared by all that show it, and read again once nobody does. Null, after a
// message, when there is no documentation.
std::shared_ptr<HelpIndex const> GetHelpBrowserIndex(bool rebuild = false);
