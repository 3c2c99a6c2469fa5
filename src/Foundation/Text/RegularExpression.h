// Regular expressions as line editors have them: literal characters, ".", "[a-z]", "*" behind one of these,
// "^" and "$" at the ends, groups in "\(" and "\)", and "\1" to "\9" for what a group has matched.
#pragma once

#include <array>
#include <bitset>
#include <memory>
#include <string_view>
#include <vector>

class RegexPattern;

// Null, and a message, for a pattern that is none.
std::shared_ptr<const RegexPattern> RegexCompile(std::string_view pattern);

// The pieces of the text that the groups matched; group 0 is the whole match. A group that took no part is a
// view without data.
struct RegexMatch
{
    static constexpr int MostGroups = 10;

    std::array<std::string_view, MostGroups> groups;

    std::string_view operator[](int group) const { return groups[std::size_t(group)]; }
};

// Finds the first match that begins at `from` or behind it.
bool RegexExecute(const RegexPattern& pattern, std::string_view text, std::size_t from, RegexMatch* match);
