#include "Files/FileOutlineCache.h"

#include "Files/LineEnds.h"
#include "Files/NotebookScanner.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

namespace {

constexpr std::size_t SearchedLength = 3000;
constexpr std::string_view Headers[] = {"(*CacheID: 234*)", "(*CacheID: 232*)", "(*CacheVersion: 3.0*)"};

std::string positionLine(char const* name, FilePosition position)
{
    char line[80];
    std::snprintf(line, sizeof line, "%s[%10ld, %10ld]\n", name, position.characters, position.lines);
    return line;
}

std::optional<long> readNumber(std::string_view& text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" ,"), text.size()));
    long value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc())
        return std::nullopt;
    text.remove_prefix(std::size_t(end - text.data()));
    return value;
}

std::optional<FilePosition> readPosition(std::string_view header, std::string_view name)
{
    const std::size_t start = header.find(std::string(name) + "[");
    if (start == header.npos)
        return std::nullopt;
    std::string_view rest = header.substr(start + name.size() + 1);
    const std::optional<long> characters = readNumber(rest), lines = readNumber(rest);
    if (!characters || !lines || *characters < 0 || *lines < 0)
        return std::nullopt;
    return FilePosition{*characters, *lines};
}

bool standsAt(std::string_view text, FilePosition position, std::string_view expected)
{
    return position.characters >= 0 && std::size_t(position.characters) < text.size() &&
           text.substr(std::size_t(position.characters)).starts_with(expected);
}

}

std::string WriteFileOutlineCacheHeader(Notebook& notebook, FileOutlineCachePositions const& positions,
                                        bool containsDynamic)
{
    CellStyle* const style = notebook.style();
    std::string text = "(*CacheID: 234*)\n(* Internal cache information:\n"
                       "NotebookFileLineBreakTest\nNotebookFileLineBreakTest\n";
    text += positionLine("NotebookDataPosition", positions.data);
    text += positionLine("NotebookDataLength", positions.dataLength);
    text += positionLine("NotebookOptionsPosition", positions.options);
    text += positionLine("NotebookOutlinePosition", positions.outline);
    text += positionLine("CellTagsIndexPosition", positions.tagIndex);
    if (CellStyleSetsOption(notebook.ownStyle(), StyleOption::MenuPosition))
        text +=
            "MenuPosition->" + std::to_string(GetCellStyleInteger(style, StyleOption::MenuPosition)) + "\n";
    char const* const frame =
        CommandKeywordFromValue(CommandOrOption::WindowFrame, int(notebook.windowFrame()));
    text += std::string("WindowFrame->") + (frame ? frame : "Normal") + "\n";
    text += std::string("ContainsDynamic->") + (containsDynamic ? "True \n" : "False\n");
    return text + "*)\n\n(* Beginning of Notebook Content *)\n";
}

std::optional<FileOutlineCache> ReadFileOutlineCache(std::string_view text)
{
    const std::string_view beginning = text.substr(0, SearchedLength);
    std::size_t start = beginning.npos;
    for (std::string_view const header : Headers)
        if (start == beginning.npos)
            start = beginning.find(header);
    // Words in a cell, or behind the notebook, can look like one.
    if (start == beginning.npos || FindNotebook(text) < start)
        return std::nullopt;
    const std::string_view header = text.substr(start, SearchedLength);
    FileOutlineCache cache;
    cache.start = start;
    const FilePosition here = {long(start), long(CountLines(text.substr(0, start)))};
    cache.positions.data = here;
    const std::optional<FilePosition> data = readPosition(header, "NotebookDataPosition");
    const std::optional<FilePosition> length = readPosition(header, "NotebookDataLength");
    if (!data || !length)
        return cache;
    cache.positions.dataLength = *length;
    const FilePosition shift = here - *data;
    cache.shift = shift.characters;
    const auto shifted = [&](char const* name, FilePosition& position) {
        const std::optional<FilePosition> read = readPosition(header, name);
        if (read)
            position = {read->characters + shift.characters, read->lines + shift.lines};
        return read.has_value();
    };
    shifted("NotebookOptionsPosition", cache.positions.options);
    cache.hasOutline = shifted("NotebookOutlinePosition", cache.positions.outline) &&
                       standsAt(text, cache.positions.outline, "Notebook[");
    cache.hasTagIndex = shifted("CellTagsIndexPosition", cache.positions.tagIndex);
    return cache;
}
