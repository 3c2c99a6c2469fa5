#include "Foundation/Streams/LineBreaker.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterTable.h"

#include <algorithm>
#include <array>

#ifdef __SSE2__
#include <bit>
#include <emmintrin.h>
#endif

namespace {

enum CharacterKind : std::uint8_t
{
    Letter = 1,
    Space = 2,
    Punctuation = 4, // without the quote
    InToken = 8,     // of numbers, names and the operators that stand in them
    InWord = 16,
    NotASCII = 32
};

constexpr std::array<std::uint8_t, 256> makeKinds()
{
    std::array<std::uint8_t, 256> kinds{};
    for (int c = 0; c < 128; ++c) {
        const bool isLetter = IsASCIILetter(c), isAlphanumeric = isLetter || IsASCIIDigit(c);
        const auto isOneOf = [c](std::string_view characters) {
            return characters.find(char(c)) != characters.npos;
        };
        kinds[std::size_t(c)] = std::uint8_t((isLetter ? Letter : 0) | (IsASCIISpace(c) ? Space : 0) |
                                             (IsASCIIPunctuation(c) && c != '"' ? Punctuation : 0) |
                                             (isAlphanumeric || isOneOf("#$*+-.^_`") ? InToken : 0) |
                                             (isAlphanumeric || isOneOf("\"#$.\\_`") ? InWord : 0));
    }
    for (int c = 128; c < 256; ++c)
        kinds[std::size_t(c)] = NotASCII;
    return kinds;
}
constexpr std::array<std::uint8_t, 256> kinds = makeKinds();

bool isA(char c, int kind)
{
    return kinds[std::uint8_t(c)] & kind;
}

constexpr int None = -1;

// The place behind a blank that stands close before the end, with nothing but plain characters between.
int findBlankNear([[maybe_unused]] std::string_view text, [[maybe_unused]] int end)
{
#ifdef __SSE2__
    constexpr int blockSize = 16;
    if (end >= blockSize) {
        const char* const block = text.data() + end - blockSize;
        const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(block));
        const __m128i stops = _mm_or_si128(_mm_cmplt_epi8(bytes, _mm_set1_epi8(' ' + 1)),
                                           _mm_cmpeq_epi8(bytes, _mm_set1_epi8('\\')));
        const int behind = std::bit_width(unsigned(_mm_movemask_epi8(stops)));
        if (behind > 0 && block[behind - 1] == ' ')
            return end - blockSize + behind;
    }
#endif
    return None;
}

// A line that ends so close to the end of the text may still end elsewhere when more text comes.
constexpr int LookAhead = 64;

}

// One run over pending text. A place is the position of the character that would begin the next line.
class LineBreaker::Pass
{
public:
    Pass(LineBreaker& breaker, std::string_view text, std::span<const TextRun> runs, int width,
         int prefixLength, bool isFinal, std::vector<LineBreak>& breaks)
        : breaker(breaker), text(text), end(int(text.size())), runs(runs), width(width),
          prefixLength(prefixLength), isFinal(isFinal), breaks(breaks)
    {}

    int findAll()
    {
        while (lineStart < end) {
            const int room = std::max(width - breaker.column - breaker.indentation, 0);
            full = int(std::min<std::int64_t>(end, std::int64_t(lineStart) + room));
            // No line ends within its first eighth.
            earliest = lineStart + std::max((full - lineStart + breaker.column) / 8 - breaker.column, 0);
            if (!isFinal && full + LookAhead >= end)
                break;
            if (endLineInUnit())
                continue;
            const Window window = findWindow();
            if (window == Window::Undecided)
                break;
            if (window == Window::Full)
                endLine();
        }
        return lineStart;
    }

private:
    enum class Window
    {
        Full,
        LineEnded, // by the text itself
        Undecided  // what cannot be broken may go on with more text
    };

    int startOf(std::size_t run) const { return run == 0 ? 0 : runs[run - 1].end; }
    char at(int position) const { return position < end ? text[std::size_t(position)] : ' '; }
    std::string_view between(int from, int to) const
    {
        return text.substr(std::size_t(from), std::size_t(to - from));
    }

    // Goes over the runs that begin on the line. One that cannot be broken belongs to it whole.
    Window findWindow()
    {
        windowEnd = full;
        outermostRun = runs.size();
        int outermostLevel = BreakAttribute::DeepestLevel;
        for (lastRun = firstRun; lastRun < runs.size(); ++lastRun) {
            const TextRun run = runs[lastRun];
            const int level =
                run.attribute.isUnit() ? BreakAttribute::DeepestLevel + 1 : run.attribute.level();
            outermostRun = level <= outermostLevel ? lastRun : outermostRun;
            outermostLevel = std::min(level, outermostLevel);
            if (run.end < windowEnd && !run.attribute.isLineEnd()) [[likely]]
                continue;
            if (run.attribute.isLineEnd()) {
                lineStart = run.end;
                firstRun = lastRun + 1;
                breaker.startLine();
                return Window::LineEnded;
            }
            if (!run.attribute.isUnbreakable())
                return Window::Full;
            windowEnd = std::min(run.end + 1, end);
            if (run.end == end)
                return isFinal ? Window::Full : Window::Undecided;
        }
        return Window::Full;
    }

    // The usual line of a long string: all of it is one unit, so that only a backslash can end it.
    bool endLineInUnit()
    {
        if (firstRun == runs.size() || runs[firstRun].end <= full || !runs[firstRun].attribute.isUnit() ||
            runs[firstRun].attribute.isLineEnd())
            return false;
        windowEnd = full;
        const int start = std::max(startOf(firstRun), lineStart), from = std::max(earliest, firstText());
        int place = findBlankNear(text, full);
        if (place <= std::max(start, from)) {
            const Places places = findPlaces(start, full, from);
            place = places.best == None ? places.punctuation : places.best;
            if (place == None)
                place = full;
            if (place >= runs[firstRun].end)
                return false;
        }
        breaks.push_back({place, 0, true});
        breaker.column = breaker.indentation = 0;
        lineStart = endWholeLinesInUnit(place);
        return true;
    }

    // Ends the lines that follow as long as each has a blank near its end, and gives where the last one ends.
    int endWholeLinesInUnit(int start) const
    {
        const int last = std::min(runs[firstRun].end, isFinal ? end : end - LookAhead);
        while (last - start > width && !isA(text[std::size_t(start)], Space)) {
            const int place = findBlankNear(text, start + width);
            if (place <= start + width / 8)
                break;
            breaks.push_back({place, 0, true});
            start = place;
        }
        return start;
    }

    void endLine()
    {
        bool isContinued = false;
        int place = full == end ? end : findBestPlace();
        if (place == None && windowEnd == end)
            place = end; // what cannot be broken runs over the width
        if (place == None) {
            place = findContinuation();
            isContinued = true;
        }
        while (firstRun < runs.size() && runs[firstRun].end <= place)
            ++firstRun;
        breaker.column += breaker.indentation + place - lineStart;
        breaker.indentation = 0;
        lineStart = place;
        if (place == end)
            return;
        const TextRun before = runs[place == startOf(firstRun) && firstRun > 0 ? firstRun - 1 : firstRun];
        const int level = isContinued ? 0 : std::min(before.attribute.level(), DeepestIndentation);
        breaks.push_back({place, level, isContinued});
        breaker.column = 0;
        breaker.indentation = isContinued ? 0 : level + prefixLength;
    }

    // Whether the rest would begin further left than it stands now.
    bool isBetter(int place, BreakAttribute attribute) const
    {
        return place != None &&
               attribute.level() <= place - 1 - lineStart + breaker.column + breaker.indentation;
    }

    // The last good place at the outermost level where there is a better one.
    int findBestPlace() const
    {
        // As a rule it is there.
        if (outermostRun < runs.size() && runs[outermostRun].end > earliest)
            if (const int place = findGoodPlace(outermostRun); isBetter(place, runs[outermostRun].attribute))
                return place;
        int best = None, bestLevel = BreakAttribute::DeepestLevel + 1, last = None;
        for (std::size_t run = std::min(lastRun, runs.size() - 1) + 1; run-- > firstRun;) {
            const BreakAttribute attribute = runs[run].attribute;
            if (runs[run].end <= earliest)
                break;
            if (attribute.isUnit() || attribute.level() >= bestLevel)
                continue;
            const int place = findGoodPlace(run);
            if (isBetter(place, attribute)) {
                best = place;
                bestLevel = attribute.level();
            }
            last = std::max(last, place);
        }
        return best == None ? last : best;
    }

    int findGoodPlace(std::size_t run) const
    {
        const int from = std::max(startOf(run), lineStart), to = std::min(runs[run].end, windowEnd);
        if (!hasEscape(from, to)) {
            for (int place = to; place > std::max(from, earliest); --place)
                if (endsWell(at(place - 1), place, run))
                    return place;
            return None;
        }
        int found = None;
        for (int position = from; position < to;) {
            const Escape escape = readEscape(position);
            if (escape.end > earliest && escape.end <= to && escape.countsAs != '\\' &&
                endsWell(escape.countsAs, escape.end, run))
                found = escape.end;
            position = escape.end;
        }
        return found;
    }

    bool hasEscape(int from, int to) const
    {
        constexpr int fewCharacters = 8; // not worth a call
        if (to - from > fewCharacters)
            return between(from, to).find('\\') != text.npos;
        bool found = false;
        for (int position = from; position < to; ++position)
            found |= text[std::size_t(position)] == '\\';
        return found;
    }

    // Whether a line ends well between the character and the place behind it.
    bool endsWell(char before, int place, std::size_t run) const
    {
        const char behind = at(place);
        int next = place;
        while (next < end && isA(text[std::size_t(next)], Space))
            ++next;
        if (next < end) {
            while (runs[run].end <= next || runs[run].attribute.level() > BreakAttribute::DeepestLevel)
                if (++run == runs.size())
                    break;
            if (run < runs.size() && runs[run].attribute.level() <= 1)
                return false;
            if (isA(behind, Punctuation))
                return false;
        }
        if (!isA(before, InToken | NotASCII) || !isA(behind, InToken | NotASCII))
            return true;
        if (isA(before, InWord | NotASCII) || isA(behind, NotASCII))
            return false;
        return isA(behind, Letter);
    }

    struct Escape
    {
        int end;
        char countsAs; // a blank, the operator "+", or a backslash, behind which no line ends well
    };

    // Of a plain character it gives the character.
    Escape readEscape(int position) const
    {
        const char first = at(position), second = at(position + 1);
        const auto ending = [this, position](int length, char countsAs) {
            return Escape{std::min(position + length, end), countsAs};
        };
        if (first != '\\')
            return ending(1, first);
        switch (second) {
        case ' ':
        case 'n':
        case 'r':
        case 't':
            return ending(2, ' ');
        case '.':
            return ending(4, '\\');
        case ':':
            return ending(6, '\\');
        case '[':
            return readName(position);
        default:
            return ending(IsASCIIDigit(second) ? 4 : 2, '\\');
        }
    }

    Escape readName(int position) const
    {
        constexpr std::size_t longestName = 255;
        const std::string_view rest = text.substr(std::size_t(position) + 2, longestName);
        const std::size_t length = rest.find(']');
        if (length == rest.npos)
            return {position + 2, '\\'};
        const int character = CharacterNames().find(rest.substr(0, length));
        const bool isOperator = character >= 0 && CharacterNames()[Unicode(character)].isOperator;
        return {position + int(length) + 3, isOperator ? '+' : '\\'};
    }

    // Where a backslash can end the line: in front of an escape that does not fit, else behind the last blank
    // or punctuation, else anywhere.
    int findContinuation() const
    {
        const int from = std::max(earliest, firstText());
        int punctuation = None;
        for (std::size_t run = std::min(lastRun, runs.size() - 1) + 1; run-- > firstRun;) {
            if (runs[run].attribute.isUnbreakable())
                continue;
            const int start = std::max(startOf(run), lineStart), end = std::min(runs[run].end, windowEnd);
            const Places places = findPlaces(start, end, from);
            if (places.best != None)
                return places.best;
            punctuation = std::max(punctuation, places.punctuation);
        }
        return punctuation == None ? windowEnd : punctuation;
    }

    struct Places
    {
        int best = None; // an escape that does not fit, or the last blank
        int punctuation = None;
    };

    Places findPlaces(int start, int to, int earliestBlank) const
    {
        int blank = findLast(Space, std::max(start, earliestBlank), to);
        int punctuation = None;
        // No escape goes over a blank, so that one can begin to read there.
        int position = blank == None ? start : blank;
        while (position < to) {
            if (text[std::size_t(position)] != '\\') {
                ++position;
                continue;
            }
            const Escape escape = readEscape(position);
            if (escape.end > windowEnd) {
                const bool isWiderThanLine = position == lineStart && breaker.column == 0;
                return {isWiderThanLine ? escape.end : position, None};
            }
            position = escape.end;
            if (position > earliest)
                (escape.countsAs == ' ' ? blank : punctuation) = position;
        }
        if (blank == None)
            punctuation =
                std::max(punctuation, findLast(Punctuation, std::max({punctuation, start, earliest}), to));
        return {blank, punctuation};
    }

    // Blanks at the beginning of a line are no place to end it.
    int firstText() const
    {
        if (breaker.column > 0)
            return lineStart;
        int position = lineStart;
        while (position < windowEnd && isA(text[std::size_t(position)], Space))
            ++position;
        return position;
    }

    int findLast(int kind, int from, int to) const
    {
        for (; to > from; --to)
            if (isA(text[std::size_t(to - 1)], kind))
                return to;
        return None;
    }

    LineBreaker& breaker;
    const std::string_view text;
    const int end;
    const std::span<const TextRun> runs;
    const int width, prefixLength;
    const bool isFinal;
    std::vector<LineBreak>& breaks;

    int lineStart = 0;
    std::size_t firstRun = 0, lastRun = 0; // of the line
    std::size_t outermostRun = 0;          // the last one at the outermost level that can be broken
    int full = 0;                          // where the width is used up
    int windowEnd = 0;                     // the same, or behind what cannot be broken there
    int earliest = 0;
};

int LineBreaker::findBreaks(std::string_view text, std::span<const TextRun> runs, int width, int prefixLength,
                            bool isFinal, std::vector<LineBreak>& breaks)
{
    if (isFinal && int(text.size()) <= width - column - indentation) {
        startLine();
        return int(text.size());
    }
    return Pass(*this, text, runs, width, prefixLength, isFinal, breaks).findAll();
}
