// Notebooks in which a version control system has left both versions of what it could not merge, between
// lines that begin with "<<<<<<<", "=======" and ">>>>>>>".
#pragma once

#include <optional>
#include <string>
#include <string_view>

// The notebook with both versions of each such cell, one behind the other, and all else as the first version
// has it. Nothing where there are no such lines.
std::optional<std::string> WithBothVersions(std::string_view text);
