// The text of a *.tr file: sections, each under a line "@@resource NAME QUALIFIER…". Any other line that
// begins with "@" ends the section before it and is a comment.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct ResourceSection
{
    std::string_view name;
    // The language, the kind of system or its name: for whom alone this text is.
    std::vector<std::string_view> qualifiers;
    std::string_view text; // without the line break before the line that ends it
};

// A file without any such line has no sections.
std::vector<ResourceSection> ReadResourceSections(std::string_view file);

// Lines may end in line feeds, carriage returns or both; the first line end speaks for the whole file. The
// result has line feeds.
std::string WithLineFeeds(std::string_view text);
