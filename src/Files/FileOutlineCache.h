// The comment in front of a notebook that tells where its parts begin, so that large ones open without being
// parsed.
#pragma once

#include "Files/NotebookText.h"

#include <optional>
#include <string_view>

class Notebook;

struct FileOutlineCachePositions
{
    FilePosition data, dataLength, options, outline, tagIndex;
};
// As long for any positions.
std::string WriteFileOutlineCacheHeader(Notebook& notebook, FileOutlineCachePositions const& positions,
                                        bool containsDynamic);

struct FileOutlineCache
{
    FileOutlineCachePositions positions; // in this text, whatever was put before it since it was written
    std::size_t start = 0;               // of the comment
    long shift = 0;                      // what was put before it since then
    bool hasOutline = false, hasTagIndex = false;
};
// None when there is no such comment near the beginning of the text.
std::optional<FileOutlineCache> ReadFileOutlineCache(std::string_view text);
