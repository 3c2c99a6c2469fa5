// How the lines of a file end. In memory all of them end in LF.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

enum class LineEnd : std::uint8_t
{
    LF,
    CRLF,
    CR
};

// Of large files too, at the speed of memory.
std::size_t CountLines(std::string_view text);

class LineEnds
{
public:
    LineEnds() = default;
    explicit LineEnds(LineEnd ofAll) : usual(ofAll) {}
    // Makes all lines of the text end in LF, and tells how they did.
    static LineEnds normalize(std::string& text);

    LineEnd first() const { return usual; }
    bool changeNothing() const { return usual == LineEnd::LF && each.empty(); }
    // The text as it goes into a file. Where lines end in several ways, those that stand in the text read
    // before keep theirs.
    std::string write(std::string_view text, std::string_view before) const;

private:
    LineEnd usual = LineEnd::LF; // that of the first line
    std::vector<LineEnd> each;   // of all lines, when they differ
};
