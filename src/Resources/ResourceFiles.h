// Finds files that come in variants: for a language, for this kind of system, or for all.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// What is looked for in each directory: a name, or every name with an extension. Variants stand in
// subdirectories of these names, the most telling first, which may nest in this order.
struct ResourceFileSearch
{
    std::string name = {};
    std::string extension = {};
    std::vector<std::string> variants = {};
};

// All readable matches, those of the first directory first, in it the most specific variant first.
// Directories may hold tokens.
std::vector<std::string> FindResourceFiles(std::vector<std::string> const& directories,
                                           ResourceFileSearch const& search);

// The first of them; empty when there is none.
std::string FindFirstResourceFile(std::vector<std::string> const& directories,
                                  ResourceFileSearch const& search);

// The variants for this language on this system.
std::vector<std::string> SystemVariants(std::string_view language);

// A file of the front end by its name: in this language, else in English. An absolute name is its own answer.
std::string SystemFileName(std::vector<std::string> const& directories, std::string_view name,
                           std::string_view language);
