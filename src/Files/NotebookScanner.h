// The structure of a notebook's text, found without reading what is in the cells: where each begins and ends,
// its style and options, and the groups. It makes sense of damaged texts too: what has no end goes to the
// end.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

struct ScannedRange
{
    std::size_t start = 0, length = 0;
};

// Cell[content, "style", option -> value, …]
struct ScannedCell
{
    ScannedRange whole, content;
    ScannedRange rest;      // what follows the content: the style and the options; empty without any
    bool isDamaged = false; // the content is all that belongs to it, as it stands there
};

class ScannedNotebook
{
public:
    virtual void cell(ScannedCell const& cell) = 0;
    // A group holds what comes between the two.
    virtual void beginGroup() = 0;
    // With what stands behind its cells.
    virtual void endGroup(ScannedRange openState, ScannedRange options) = 0;
    virtual void options(ScannedRange options) = 0; // which may be none

protected:
    ~ScannedNotebook() = default;
};

// Behind blanks and comments; npos when no notebook begins there. A single Cell or a list of them is one too.
std::size_t FindNotebook(std::string_view text, std::size_t start = 0);
inline bool IsNotebookText(std::string_view text, std::size_t start = 0)
{
    return FindNotebook(text, start) != text.npos;
}
// Where the notebook ends that begins there; 0 when none does.
std::size_t ScanNotebook(std::string_view text, ScannedNotebook& notebook, std::size_t start = 0);
// What stands between its cells and its closing bracket, or the end of a text that has lost them.
ScannedRange FindNotebookOptions(std::string_view text);

// The arguments of the call that begins there, and whether its bracket closes.
struct ScannedCall
{
    std::string_view head;
    std::vector<ScannedRange> arguments;
    std::size_t end = 0; // behind the bracket
    bool isClosed = false;
};
ScannedCall ScanCall(std::string_view text, std::size_t start);
// What commas part, to the end or a closing bracket.
std::vector<ScannedRange> ScanArguments(std::string_view text);
