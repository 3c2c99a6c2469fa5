// Notebooks in which a version control system has left both versions of what it could not merge, between
// lines that begin with "<<<<<<<", "=======" and ">>>>>>>".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct MergedNotebook
{
    std::string text;
    bool hasBothVersions = false;          // of some cells or options, for somebody to choose
    std::vector<std::string> otherCells{}; // of the second version, as they stand in the text
};
// Both versions of a cell stand one behind the other, and options of the notebook that one of them has stay.
// All else is as in the first version. Nothing where there are no such lines.
std::optional<MergedNotebook> MergeVersions(std::string_view text);

// A cell as it was, whose strings go on in the next line where one of their lines would read as a mark.
std::string WithoutConflictMarks(std::string cell);
