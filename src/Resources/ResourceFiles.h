// Finds files that come in variants: for a language, for this kind of system, or for all.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// What is looked for in each directory, and the names of the subdirectories that hold variants, the most
// telling first. Without a name and an extension every file counts.
struct ResourceFileSearch
{
    std::string name = {};
    std::string extension = {};
    std::vector<std::string> variants = {};
};

// All matches, those of the first directory first, in it the most specific variant first.
std::vector<std::string> FindResourceFiles(std::vector<std::string> const& directories,
                                           ResourceFileSearch const& search);

// The first readable one; empty when there is none.
std::string FindFirstResourceFile(std::vector<std::string> const& directories,
                                  ResourceFileSearch const& search);

// A file of the front end by its name: in this language, else in English. An absolute name is its own answer.
std::string SystemFileName(std::vector<std::string> const& directories, std::string_view name,
                           std::string_view language);
