// Cuts written text into lines no wider than wanted. It prefers places at the outermost nesting level, behind
// blanks and punctuation, and indents what follows by that level. Where a line has to end inside a string or
// a name, a backslash tells readers to join it with the next one.
#pragma once

#include "Foundation/Streams/StreamEncoding.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

// What the breaker knows about a byte: its nesting level, whether the text around it is one unit, in which
// only a backslash can end a line, or that no line may end there at all.
class BreakAttribute
{
public:
    constexpr BreakAttribute() = default;
    constexpr BreakAttribute(int level, bool isUnit) : bits(std::uint8_t(level << 1 | int(isUnit))) {}
    static constexpr BreakAttribute unbreakable() { return {127, false}; }

    constexpr int level() const { return bits >> 1; }
    constexpr bool isUnit() const { return bits & 1; }
    constexpr bool isUnbreakable() const { return level() == 127; }
    friend constexpr bool operator==(BreakAttribute, BreakAttribute) = default;

private:
    std::uint8_t bits = 0;
};

struct LineSettings
{
    int width;   // in characters
    bool crlf;   // how a line ends
    char prefix; // what every line begins with; 0 for nothing
    CharacterSetKind encoding;
};

class LineBreaker
{
public:
    static constexpr int DeepestIndentation = 20;

    // Appends the lines of the text to `out` and gives how many bytes of it they took. Without isFinal only
    // the lines that more text cannot change.
    int breakLines(std::string_view text, const BreakAttribute* attributes, LineSettings const& settings,
                   bool isFinal, std::string& out);
    // The text ended on a line of its own.
    void startLine() { column = indentation = 0; }
    // How many line ends were put in.
    int takeLineCount() { return std::exchange(lineCount, 0); }

private:
    template <class Encoding>
    class Run;

    int column = 0;      // characters that already stand on the line
    int indentation = 0; // characters that the breaker put at its beginning
    int lineCount = 0;
};
