// Text in which a backslash before a line end has joined lines. Such a break may fall into any token, so that
// tokens are only told apart afterwards.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class JoinedLines
{
public:
    // Strings and comments keep their breaks.
    explicit JoinedLines(std::string_view source);

    // TextPadding zeros stand behind it.
    std::string_view text() const { return {joined.data(), length}; }
    bool isChanged() const { return !breaks.empty(); }
    // Where a place of this text stands in the source.
    std::size_t placeInSource(std::size_t place) const;

private:
    struct Break
    {
        std::size_t place;   // in this text
        std::size_t removed; // bytes, so far
    };

    std::string joined;
    std::size_t length = 0;
    std::vector<Break> breaks;
};
