#include "Files/WholeNotebooks.h"

#include "Files/FileOutlineCache.h"
#include "Files/MergeConflicts.h"
#include "Files/NotebookScanner.h"

#include <optional>

bool HoldsNotebook(std::string_view text)
{
    const std::optional<FileOutlineCache> cache = ReadFileOutlineCache(text);
    if (IsNotebookText(text, cache ? cache->start : 0))
        return true;
    const std::optional<MergedNotebook> merged = MergeVersions(text);
    return merged && IsNotebookText(merged->text);
}

// A disk that was full, a stick that was pulled out or a copy on its way leaves the beginning alone. Where a
// block was lost stand zeros.
bool LacksPart(std::string_view text)
{
    if (text.find('\0') != text.npos)
        return true;
    const std::string_view read = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
    const std::size_t start = read.ends_with("*)") ? read.npos : FindNotebook(read);
    if (start == read.npos)
        return false;
    if (read[start] == '{')
        return !read.ends_with('}');
    if (ScanCall(read, start).isClosed)
        return false;
    const ScannedRange options = FindNotebookOptions(read);
    return options.length == 0 || read.substr(options.start + options.length, 1) != "]";
}

bool HoldsWholeNotebook(std::string_view text)
{
    const std::optional<MergedNotebook> merged = MergeVersions(text);
    return HoldsNotebook(text) && !LacksPart(merged ? merged->text : text);
}
